/** The colour themes; `system` follows the platform between the dark and the light one. */
export const THEMES = [
  { value: 'dark', label: 'Dark', family: 'dark' },
  { value: 'medium-dark', label: 'Medium Dark', family: 'dark' },
  { value: 'medium-light', label: 'Medium Light', family: 'light' },
  { value: 'light', label: 'Light', family: 'light' },
] as const;

export const THEME_CHOICES: readonly { value: string; label: string }[] = [
  { value: 'system', label: 'Use System Setting' },
  ...THEMES,
];

/** Where the page finds the choice before any code is loaded. */
const STORAGE_KEY = 'tessary:theme';

let choice = 'system';
let platformDark: MediaQueryList | null = null;

/** Colours the page, remembers the choice for the next start, and raises `themechange` on the window. */
export function applyTheme(wanted = 'system'): void {
  choice = THEMES.some(theme => theme.value === wanted) ? wanted : 'system';
  if (!platformDark) {
    platformDark = matchMedia('(prefers-color-scheme: dark)');
    platformDark.addEventListener('change', () => {
      if (choice === 'system') show();
    });
  }
  try {
    localStorage.setItem(STORAGE_KEY, choice);
  } catch {
    // The page then starts in the system's colours.
  }
  show();
}

/** `dark` or `light`, whatever was chosen. */
function resolvedTheme(): string {
  return document.documentElement.dataset.themeResolved ?? 'light';
}

/** Which of the themes is on show. */
export function themeBrightness(): string {
  return document.documentElement.dataset.brightness ?? resolvedTheme();
}

/** The same attributes are set by a script in the page itself, so that its first paint has the right colours. */
function show(): void {
  const named = THEMES.find(theme => theme.value === choice);
  const resolved = named?.family ?? (platformDark?.matches ? 'dark' : 'light');
  const { dataset } = document.documentElement;
  dataset.theme = choice;
  dataset.themeResolved = resolved;
  dataset.brightness = named?.value ?? resolved;
  window.dispatchEvent(new Event('themechange'));
}
