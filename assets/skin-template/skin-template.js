// The template's variables, translations and pictures. The player reads this file before the script of every tour's
// skin, but never runs it.
