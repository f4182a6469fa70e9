# What the next version of product A says differently. It has one palette more and no plugins.
s|<MinorVersion>5</MinorVersion>|<MinorVersion>6</MinorVersion>\n    <MinestVersion>02</MinestVersion>|
s|plugins.list</FN>|palettes/dusk.txt</FN>|
