@node "%~dp0velmora.mjs" %*
