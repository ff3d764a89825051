export const GUIDE_COLORS = [
  { value: 'cyan', label: 'Cyan', color: '#3fd6ff' },
  { value: 'light-blue', label: 'Light Blue', color: '#4f9dff' },
  { value: 'green', label: 'Green', color: '#30c26b' },
  { value: 'magenta', label: 'Magenta', color: '#ff3fb4' },
  { value: 'red', label: 'Red', color: '#ff4f4f' },
  { value: 'orange', label: 'Orange', color: '#ff8a3d' },
  { value: 'yellow', label: 'Yellow', color: '#ffc34f' },
  { value: 'gray', label: 'Gray', color: '#8f8f8f' },
] as const;

/** Returns the color of a preset, or a custom color as it is. Returns the fallback if the name is neither. */
export function guideColorValue(name: string, fallback: string): string {
  const preset = GUIDE_COLORS.find(each => each.value === name);
  if (preset) return preset.color;
  return /^#[0-9a-f]{6}$/i.test(name) ? name : fallback;
}
