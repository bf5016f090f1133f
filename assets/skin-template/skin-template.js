// Read before the script of every tour's skin, and never run: variables, translations and pictures of the template.
