/** Gives the operators of PDF files their meaning, so that paths can be taken over nearly as they are. */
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
  // A colour of another space, and a pattern that lies in the space of the matrix below it.
  '/sc {setcolorspace setcolor} bd',
  '/pat {gsave 3 -1 roll setmatrix makepattern grestore setpattern} bd',
  // Draws a picture from the text that follows, and passes the end of that.
  '/TQopen {/TQdata currentfile /ASCII85Decode filter def} bd',
  '/TQdone {TQdata status {TQdata flushfile} if} bd',
  // Hands out strings one after the other, for pictures that are drawn again and again.
  '/TQnext {TQat TQparts length lt {TQparts TQat get /TQat TQat 1 add def} {()} ifelse} bd',
  // A file of such strings, for what reads its data as it likes.
  '/TQfile {/TQparts exch def /TQat 0 def {TQnext} /ReusableStreamDecode filter} bd',
  '/TQglyph {TQdict begin exch /TQglyphs get exch 2 copy known {get exec} {pop pop 0 0 setcharwidth} ifelse end} bd',
  '/TQencode {findfont dup length dict begin {1 index /FID ne {def} {pop pop} ifelse} forall',
  ' /Encoding TQwin def dup /FontName exch def currentdict end definefont pop} bd',
  'end',
];
