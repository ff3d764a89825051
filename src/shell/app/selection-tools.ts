/** The tools of which Mod brings back the last one while another tool is current. */
export const SELECTION_TOOLS: ReadonlySet<string> = new Set([
  'selection',
  'direct-selection',
  'group-selection',
]);
