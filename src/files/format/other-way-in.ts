const WAYS: readonly [name: RegExp, way: string][] = [
  [/\.hei[cf]$/i, 'Send or save the photo as JPEG, and take that.'],
  [/\.csv$/i, 'For a table, choose "Import Data Sets (CSV)..." in the Variables panel.'],
];

/** A further sentence for the refusal of a file, with what people can do to use it all the same; else empty. */
export function otherWayIn(fileName: string): string {
  const way = WAYS.find(([name]) => name.test(fileName))?.[1];
  return way ? ` ${way}` : '';
}
