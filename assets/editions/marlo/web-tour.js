// Runs in the pages of a tour that was exported for browsers: it gets a way back to the menu, and loses the buttons
// that do nothing here.
(() => {
    if (window.__lumoWebTourInit) return;
    window.__lumoWebTourInit = true;
    const close = () => lumora.postMessage({kind: 'close'});

    const listenForExit = () => {
        try {
            pano.addListener('varchanged_lumo_cmd_exit', () => {
                if (pano.getVariableValue('lumo_cmd_exit') !== true) return;
                pano.setVariableValue('lumo_cmd_exit', false);
                close();
            });
        } catch {}
    };

    const addCloseButton = () => {
        const button = document.createElement('div');
        button.textContent = '\u2715';
        button.setAttribute('role', 'button');
        button.setAttribute('aria-label', 'Close tour');
        button.style.cssText =
            'position: fixed; top: 10px; right: 10px; width: 40px; height: 40px; border-radius: 50%;' +
            'background: rgba(0, 0, 0, .55); color: #fff; border: 1px solid rgba(255, 255, 255, .35);' +
            'box-sizing: border-box; font: 26px/38px sans-serif; text-align: center; cursor: pointer; z-index: 99999;' +
            'user-select: none';
        button.addEventListener('click', close);
        document.body.appendChild(button);
    };

    const customizeSkin = () => {
        const elements = [...skin.divSkin.querySelectorAll('*')].filter(element => typeof element.ggId === 'string');
        for (const element of elements)
            if (element.ggId === 'VR Button' || element.ggId.toLowerCase().includes('fullscreen'))
                element.style.display = 'none';
        const back = elements.find(element => element.ggId === 'Back button');
        if (!back) return addCloseButton();
        back.style.left = 'auto';
        back.style.right = '10px';
        back.logicBlock_visible = () => {
            back.ggCurrentLogicStateVisible = -1;
            back.style.visibility = 'inherit';
            back.ggVisible = true;
        };
        back.logicBlock_visible();
    };

    const mostChecks = 100;
    let checks = 0;
    const check = () => {
        const hasPlayer = typeof pano !== 'undefined' && pano;
        if (hasPlayer && typeof skin !== 'undefined' && skin && skin.divSkin) {
            listenForExit();
            try {
                customizeSkin();
            } catch {
                addCloseButton();
            }
        } else if (++checks < mostChecks) {
            setTimeout(check, 100);
        } else if (hasPlayer && pano.addListener) {
            listenForExit();
            addCloseButton();
        }
    };
    check();
})();
