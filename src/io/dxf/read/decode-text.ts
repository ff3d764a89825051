/** Encodings whose names in DXF files differ from those of browsers. */
const ENCODINGS: Readonly<Record<string, string>> = {
  ANSI_874: 'windows-874',
  ANSI_932: 'shift_jis',
  ANSI_936: 'gbk',
  ANSI_949: 'euc-kr',
  ANSI_950: 'big5',
  DOS866: 'ibm866',
  DOS932: 'shift_jis',
  MACINTOSH: 'macintosh',
  BIG5: 'big5',
  GB2312: 'gbk',
  KSC5601: 'euc-kr',
};

/** Maximum length of the header, which states the encoding. */
const HEADER_BYTES = 65_536;

/** Decodes a file: as UTF-8 if that is valid, whatever the file states, else in the stated encoding. */
export function decodeDxfText(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder(encodingOf(bytes)).decode(bytes);
  }
}

function encodingOf(bytes: Uint8Array): string {
  const start = new TextDecoder('windows-1252').decode(bytes.subarray(0, HEADER_BYTES));
  const page = /\$DWGCODEPAGE\s+3\s+([\w-]+)/.exec(start)?.[1].toUpperCase() ?? '';
  const name = ENCODINGS[page] ?? page.replace(/^ANSI_(\d+)$/, 'windows-$1').replace(/^ISO8859/, 'iso-8859');
  try {
    return new TextDecoder(name).encoding;
  } catch {
    return 'windows-1252';
  }
}
