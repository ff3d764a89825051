/*
 * Lays out the program's icons as captioned figures, each drawn at all chosen sizes, with sizes,
 * theme and choice of icons taken from the address.
 */
import { buildElement } from '../../src/shell/ui/build-element';
import { ICON_SET } from '../../src/shell/ui/icon-drawings/icon-set.generated';
import { icon, OWN_ICONS } from '../../src/shell/ui/icons';

/** Every drawing at the sizes in which it is used; `?size=40` shows one size, `?theme=light` another theme. */
const query = new URLSearchParams(location.search);
/**
 * A list works too: "18,40" becomes [18, 40].
 */
const sizes = query.get('size')?.split(',').map(Number) ?? [18, 20, 40];
document.documentElement.dataset.brightness = query.get('theme') ?? 'dark';
/**
 * The mere presence of `own`, whatever its value, leaves out ICON_SET. A name found in both sets
 * appears twice.
 */
const names = [...Object.keys(OWN_ICONS), ...(query.has('own') ? [] : Object.keys(ICON_SET))];
document.body.append(
  buildElement(
    'div',
    { style: { display: 'flex', flexWrap: 'wrap', padding: '10px', gap: '4px' } },
    names.map(name =>
      buildElement(
        'figure',
        { style: { width: '104px', padding: '6px', textAlign: 'center', fontSize: '9px' } },
        buildElement(
          'div',
          { style: { display: 'flex', gap: '6px', alignItems: 'center', justifyContent: 'center' } },
          sizes.map(size => icon(name, size)),
        ),
        buildElement('figcaption', name),
      ),
    ),
  ),
);
