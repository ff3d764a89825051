/** Defines the operators of PDF files, so that paths can be copied almost unchanged. */
export const EPS_PROLOG: readonly string[] = [
  '/TQdict 80 dict def TQdict begin',
  '/bd {bind def} bind def',
  '/m {moveto} bd /l {lineto} bd /c {curveto} bd',
  '/v {currentpoint 6 2 roll curveto} bd /y {2 copy curveto} bd',
  '/h {closepath} bd /n {newpath} bd',
  '/re {4 2 roll moveto 1 index 0 rlineto 0 exch rlineto neg 0 rlineto closepath} bd',
  '/q {gsave} bd /Q {grestore} bd /cm {6 array astore concat} bd',
  '/w {setlinewidth} bd /J {setlinecap} bd /j {setlinejoin} bd /M {setmiterlimit} bd /d {setdash} bd',
  '/F {fill} bd /F* {eofill} bd /S {stroke} bd',
  '/pdfmark where {pop} {/pdfmark {cleartomark} bd} ifelse',
  '/W {clip newpath} bd /W* {eoclip newpath} bd',
  '/rgb {setrgbcolor} bd /cmyk {setcmykcolor} bd /gr {setgray} bd',
  // Set a color in another space, and a pattern that is relative to the matrix below it on the stack.
  '/sc {setcolorspace setcolor} bd',
  '/pat {gsave 3 -1 roll setmatrix makepattern grestore setpattern} bd',
  // Open the picture data that follows in the file, and skip the rest of it.
  '/TQopen {/TQdata currentfile /ASCII85Decode filter def} bd',
  '/TQdone {TQdata status {TQdata flushfile} if} bd',
  // Returns strings one after the other, for pictures that are drawn repeatedly.
  '/TQnext {TQat TQparts length lt {TQparts TQat get /TQat TQat 1 add def} {()} ifelse} bd',
  // Creates a file from such strings, for operators that read data in any order.
  '/TQfile {/TQparts exch def /TQat 0 def {TQnext} /ReusableStreamDecode filter} bd',
  '/TQglyph {TQdict begin exch /TQglyphs get exch 2 copy known {get exec} {pop pop 0 0 setcharwidth} ifelse end} bd',
  '/TQencode {findfont dup length dict begin {1 index /FID ne {def} {pop pop} ifelse} forall',
  ' /Encoding TQwin def dup /FontName exch def currentdict end definefont pop} bd',
  'end',
];
