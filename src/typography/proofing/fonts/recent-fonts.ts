import { declarePreferences } from '../../../core/document/preferences';
import { findFontFamily } from '../../../engines/type/fonts/catalog';
import type { App } from '../../../shell/app/app';
import { hasEditor } from '../../../shell/commands/conditions';
import type { MenuSpec } from '../../../shell/commands/menu-types';
import { applyFontFamily, getCharAttrs } from '../../../type/attributes/type-attributes';

declare module '../../../core/document/preferences' {
  interface PreferenceValues {
    /** Font families, most recent first. */
    recentFonts: string[];
  }
}

declarePreferences({ recentFonts: [] });

const MOST_REMEMBERED = 30;

/** Returns the recent fonts that are available, up to the number set by the user. */
export function recentFontList({ prefs }: App): string[] {
  const available = prefs.get('recentFonts').filter(family => findFontFamily(family));
  return available.slice(0, prefs.get('recentFontsCount'));
}

/** Tracks recently used fonts and lists them in the Type menu. */
export function installRecentFonts(app: App): void {
  const { prefs } = app;
  app.on('font-applied', family => {
    const others = prefs.get('recentFonts').filter(each => each !== family);
    prefs.set('recentFonts', [family, ...others].slice(0, MOST_REMEMBERED));
  });
  app.menuSources.set('recentFonts', () => (prefs.get('showRecentFonts') ? recentFontMenu(app) : []));
}

function recentFontMenu(app: App): MenuSpec[] {
  const current = getCharAttrs(app)?.fontFamily;
  return recentFontList(app).map(family => ({
    label: family,
    enabled: hasEditor(app),
    checked: family === current,
    choice: true,
    run: () => applyFontFamily(app, family),
  }));
}
