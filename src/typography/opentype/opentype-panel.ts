/*
 * Supplies the OpenType controls and the menu of a type panel. The base class builds the controls
 * once through `buildControls` and refreshes them, while `menu` reads the attributes of the
 * targeted text anew on each call. From these it derives which entries are checked, enabled or
 * offered, and each entry writes its change back through `setCharAttrs`. Without an editor or
 * attributes, the text entries are still listed but disabled.
 */
import type { RunOverrides } from '../../core/document/text-types';
import { MIXED } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { getCharAttrs, setCharAttrs } from '../../type/attributes/type-attributes';
import type { TypeControls } from '../panels/type-control';
import { TypeControlsPanel } from '../panels/type-controls-panel';
import {
  FIGURE_OPTIONS,
  OPENTYPE_TOGGLES,
  POSITION_OPTIONS,
  STYLISTIC_SETS,
  supportsFigureStyle,
  supportsPosition,
  supportsStylisticSet,
} from './opentype-choices';
import { buildOpenTypeControls, chosenSets, stylisticSetEntry, tagsOfText } from './opentype-controls';

/** Shows the OpenType features of the targeted text. */
export class OpenTypePanel extends TypeControlsPanel {
  protected buildControls(app: App): TypeControls {
    return buildOpenTypeControls(app);
  }

  override menu(): MenuSpec[] {
    const { app } = this;
    const attrs = this.editor && getCharAttrs(app);
    const enabled = !!attrs;
    const tags = attrs ? tagsOfText(attrs) : null;
    // Returns a function, so building the menu changes nothing. The patch is applied when the
    // entry runs.
    const set = (patch: RunOverrides, label: string) => () => setCharAttrs(app, patch, { label });
    const sets = attrs ? chosenSets(attrs) : [];
    // Keeps a set that is already chosen even if the font lacks it. Otherwise, after a font
    // change, the set would vanish from the list while still stored in the text.
    const offered = STYLISTIC_SETS.filter(each => supportsStylisticSet(tags, each) || sets.includes(each));
    const clear = { label: 'Clear Stylistic Sets', run: set({ stylisticSets: null }, 'Stylistic Sets') };
    return [
      ...OPENTYPE_TOGGLES.map(({ key, label, byDefault }): MenuSpec => {
        // Unset attributes fall back to the default of the feature. `MIXED` is not `true`, so a
        // mixed feature shows unchecked and running its entry turns it on for the whole target.
        const isOn = (attrs?.[key] ?? byDefault) === true;
        return { label, enabled, checked: isOn, run: set({ [key]: !isOn }, label) };
      }),
      '-',
      {
        label: 'Figure',
        submenu: FIGURE_OPTIONS.map(({ value, label }) => ({
          label,
          choice: true,
          checked: (attrs?.figures ?? 'default') === value,
          enabled: enabled && supportsFigureStyle(tags, value),
          run: set({ figures: value }, 'Figure Style'),
        })),
      },
      {
        label: 'Position',
        submenu: POSITION_OPTIONS.map(({ value, label }) => ({
          label,
          choice: true,
          checked: (attrs?.otPosition ?? 'default') === value,
          enabled: enabled && supportsPosition(tags, value),
          run: set({ otPosition: value }, 'OpenType Position'),
        })),
      },
      {
        label: 'Stylistic Sets',
        submenu: [
          ...(offered.length
            ? offered.map(each => ({ ...stylisticSetEntry(app, sets, each), label: `Set ${each}`, enabled }))
            : [{ label: 'None in This Font', enabled: false, run: () => {} }]),
          ...(sets.length || attrs?.stylisticSets === MIXED ? ['-', clear] : []),
        ],
      },
      '-',
      { label: 'Reset OpenType Features', enabled, run: set(OPENTYPE_DEFAULTS, 'Reset OpenType Features') },
    ];
  }
}

/**
 * Takes the toggles from the same list as the menu, so a toggle added there is also reset. The
 * constant may follow the class because `menu` reads it only when called, after the module has
 * been evaluated.
 */
const OPENTYPE_DEFAULTS: RunOverrides = {
  ...Object.fromEntries(OPENTYPE_TOGGLES.map(({ key, byDefault }) => [key, byDefault])),
  figures: 'default',
  otPosition: 'default',
  stylisticSets: null,
};
