/*
 * Checks how objects find each other, keep their order among siblings, turn local places into
 * world places and take calls by method name. Each test builds a small tree and asks it again
 * after moves, renames or destruction, with Mark as the component to be found or called. No test
 * here calls world.Step, so the tree has to give the new answer as soon as a change returns.
 */
#include "engine/scene/MethodTable.h"
#include "support/TestWorld.h"

#include <gtest/gtest.h>

using namespace lumora;

namespace {

struct Mark : Component {
    explicit Mark(int number = 0) : number(number) {}
    int number;
    int changes = 0;
    std::string written;
    void OnChildrenChanged() override { changes++; }
};
// The initialiser is what counts: it lists the method before the tests run. The value itself is
// not read.
const bool added = MethodTable::Add<Mark>("Write", [](Mark& mark, std::string_view text) { mark.written = text; });

void ExpectNear(glm::vec3 actual, glm::vec3 expected) {
    EXPECT_LT(glm::distance(actual, expected), 1e-3f) << fmt::format("{} {} {}", actual.x, actual.y, actual.z);
}

class Objects : public testing::Test {
protected:
    TestWorld world;
};

TEST_F(Objects, LookUps) {
    Object& menu = Object::Create("menu");
    Object& hidden = Object::CreateInactive("row", &menu);
    Object& row = Object::Create("row", menu);
    Object& button = Object::Create("a/b", row);
    hidden.Add<Mark>(1);
    button.Add<Mark>(2);
    button.Add<Mark>(3);

    // hidden stands first but is skipped unless true is passed. button carries two marks, and the
    // one added first answers.
    EXPECT_EQ(menu.GetBelow<Mark>()->number, 2);
    EXPECT_EQ(menu.GetBelow<Mark>(true)->number, 1);
    EXPECT_EQ(menu.GetAllBelow<Mark>().size(), 2u);
    EXPECT_EQ(World::Get().All<Mark>(true).size(), 3u);
    EXPECT_EQ(Object::Create("x", button).GetAbove<Mark>()->number, 2);

    // Siblings may have the same name, and a name may contain "/". The path still works.
    EXPECT_EQ(button.ScenePath(), "menu/row/a/b");
    EXPECT_EQ(World::Get().FindByPath("menu/row/a/b"), &button);
    EXPECT_EQ(menu.Descendant("row"), &hidden);
    // Of the two rows the path means the shown one, while Descendant above takes the first, hidden
    // or not.
    EXPECT_EQ(World::Get().FindByPath("menu/row"), &row);
    EXPECT_EQ(World::Get().FindByPath("menu/ro"), nullptr);
    EXPECT_EQ(World::Get().Find("a/b"), &button);
    menu.SetActive(false);
    EXPECT_EQ(World::Get().Find("a/b"), nullptr);
    EXPECT_EQ(menu.FindBelow("a/b"), &button);
}

TEST_F(Objects, SiblingsKeepAnOrder) {
    Object& list = Object::Create("list");
    Mark& mark = list.Add<Mark>();
    std::vector<Object*> rows;
    for (const char* name : {"a", "b", "c"}) rows.push_back(&Object::Create(name, list));
    auto names = [&] {
        std::string all;
        for (Object* child : list.Children()) all += child->Name();
        return all;
    };
    rows[0]->MoveToLastSibling();
    EXPECT_EQ(names(), "bca");
    // The index counts without the moved object: b c remain, and a goes in at 1, between them.
    rows[0]->SetSiblingIndex(1);
    EXPECT_EQ(names(), "bac");
    EXPECT_EQ(rows[2]->SiblingIndex(), 2);
    rows[1]->SetParent(nullptr);
    EXPECT_EQ(names(), "ac");
    int changes = mark.changes;
    rows[0]->Destroy(); // the layout must be told before the next picture is drawn
    EXPECT_EQ(mark.changes, changes + 1);
    list.DestroyChildren();
    EXPECT_EQ(names(), "");

    Object& below = Object::Create("below", list);
    // This would close a ring in the tree. It is refused with a log line, and the old parent
    // stays.
    list.SetParent(&below);
    EXPECT_TRUE(world.Logged("cannot stand below itself"));
    EXPECT_EQ(below.Parent(), &list);
}

TEST_F(Objects, AmongManySiblingsNamesAndOrderStayTrue) {
    Object &family = Object::Create("family"), &other = Object::Create("other");
    auto agree = [&](const char* when) {
        auto& children = family.Children();
        for (size_t i = 0; i < children.size(); i++) {
            EXPECT_EQ(children[i]->SiblingIndex(), int(i)) << when;
            // Child must give the first sibling of that name in the present order, which a plain
            // search finds here for comparison.
            auto first = std::ranges::find(children, children[i]->Name(), &Object::Name);
            EXPECT_EQ(family.Child(children[i]->Name()), *first) << when;
        }
        EXPECT_FALSE(family.Child("nobody")) << when;
    };
    // The names 0 to 29 occur twice, 30 to 69 once. So when the first 5 is destroyed, the one made
    // as number 75 must answer to the name, and when the first 6 moves to the end, number 76 must.
    for (int i = 0; i < 100; i++) Object::Create(std::to_string(i % 70), family);
    agree("made");
    Ref<Object> first = family.Children()[5], twin = family.Child("6");
    first->Destroy();
    agree("one destroyed");
    twin->MoveToLastSibling();
    agree("one moved");
    twin->SetName("nobody's");
    EXPECT_EQ(family.Child("nobody's"), twin.Get());
    agree("one renamed");
    twin->SetParent(&other);
    EXPECT_EQ(family.Child("nobody's"), nullptr);
    Object::Create("late", family);
    agree("one gone, one come");
    family.DestroyChildren();
    EXPECT_EQ(family.Child("late"), nullptr);
}

TEST_F(Objects, PlacesFollowTheParent) {
    Object& rig = Object::Create("rig");
    Object& eye = Object::Create("eye", rig);
    Object& other = Object::Create("other");
    eye.SetLocalPosition({0, 0, 1});
    ExpectNear(eye.Position(), {0, 0, 1});
    rig.SetLocalRotation(Euler(0, 90, 0));
    rig.SetLocalScale(2);
    rig.SetPosition({10, 0, 0});
    // The scale doubles the offset of 1 along z, and the 90 degrees turn it onto x: 10 + 2 = 12.
    ExpectNear(eye.Position(), {12, 0, 0});
    ExpectNear(eye.Forward(), {1, 0, 0});
    ExpectNear(rig.ToLocal({12, 0, 0}), {0, 0, 1});

    other.SetLocalRotation(Euler(0, 0, 90));
    other.SetLocalScale({2, 4, 1});
    eye.SetParent(&other);
    ExpectNear(eye.Position(), {12, 0, 0});
    ExpectNear(eye.Forward(), {1, 0, 0});
    // false keeps the local place, which was worked out for other, so the eye jumps in the world.
    eye.SetParent(&rig, false);
    EXPECT_NE(eye.Position(), glm::vec3(12, 0, 0));

    // Moving an object into a menu that has the scale 0 must not ruin its position.
    rig.SetLocalScale(0);
    other.SetLocalScale(1);
    // Keeping the world place means undoing the parent's scale, here 0. An infinity or NaN stored
    // now would outlast the return to scale 1.
    other.SetParent(&rig);
    other.SetPosition({1, 2, 3});
    rig.SetLocalScale(1);
    EXPECT_TRUE(std::isfinite(other.Position().x));
}

TEST_F(Objects, OnlyListedMethodsAreCalledByName) {
    Object& object = Object::Create("a");
    EXPECT_FALSE(MethodTable::Call(object, "Mark", "Write", "text"));
    Mark& mark = object.Add<Mark>();
    EXPECT_TRUE(MethodTable::Call(object, "Mark", "Write", "text"));
    EXPECT_EQ(mark.written, "text");
    // A component has this method, but it is not in the table, so its name alone must not reach
    // it.
    EXPECT_FALSE(MethodTable::Call(object, "Mark", "Destroy"));
    EXPECT_TRUE(world.Logged("Mark.Destroy may not be called"));
    // Repeat refuses a method that Call accepts, and the earlier text stays.
    EXPECT_FALSE(MethodTable::Repeat(object, "Mark", "Write", "words of another device"));
    EXPECT_EQ(mark.written, "text");
}

} // namespace
