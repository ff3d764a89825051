/** The color themes. `system` follows the platform's dark or light mode. */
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

/** The page reads the theme from here before any code is loaded. */
const STORAGE_KEY = 'tessary:theme';

let choice = 'system';
let platformDark: MediaQueryList | null = null;

/** Applies a theme, stores it for the next start and dispatches `themechange` on the window. */
export function applyTheme(wanted: string): void {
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
    // Without storage, the next start uses the system's theme.
  }
  show();
}

/** Returns `dark` or `light`, also for the other themes. */
function resolvedTheme(): string {
  return document.documentElement.dataset.themeResolved ?? 'light';
}

/** Returns the value of the current theme. */
export function themeBrightness(): string {
  return document.documentElement.dataset.brightness ?? resolvedTheme();
}

/** Sets the theme attributes. An inline script in the page sets the same ones before the first paint. */
function show(): void {
  const named = THEMES.find(theme => theme.value === choice);
  const resolved = named?.family ?? (platformDark?.matches ? 'dark' : 'light');
  const { dataset } = document.documentElement;
  dataset.theme = choice;
  dataset.themeResolved = resolved;
  dataset.brightness = named?.value ?? resolved;
  window.dispatchEvent(new Event('themechange'));
}
