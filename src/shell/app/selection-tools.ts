/** The selection tools. Mod temporarily activates the one used last. */
export const SELECTION_TOOLS: ReadonlySet<string> = new Set([
  'selection',
  'direct-selection',
  'group-selection',
]);
