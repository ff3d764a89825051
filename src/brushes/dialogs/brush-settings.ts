/*
 * Turns a brush into an ordered list of form controls and converts the answers for pattern tiles
 * back into artwork. `brushSettings` picks a builder by brush type, and the builders share helpers
 * for stretching, tiles and flipping. An entry pairs a brush field with a control whose `read`
 * returns the current value in the form the brush stores, except for `tiles`, which reads as
 * source names that `chosenTiles` resolves. Where several fields share one element, the first
 * entry carries `el` and the others have just `read`. The brush itself is never changed here.
 */
import type {
  ArtBrush,
  BristleBrush,
  Brush,
  BrushArt,
  CalligraphicBrush,
  CornerTile,
  PatternBrush,
  PatternTiles,
  ScatterBrush,
} from '../../engines/brushes/brush';
import { asBrushArt, BRISTLE_SHAPES } from '../../engines/brushes/brush-types';
import { buildElement } from '../../shell/ui/build-element';
import { headedGroup } from '../../shell/ui/form-dialog';
import { setDisabled } from '../../shell/ui/form-fields';
import {
  type BrushControl,
  controlRow,
  formControl,
  type NumberRange,
  numberControl,
  numberInput,
  rangeControl,
  variationControl,
} from './brush-controls';
import { artOf, colorizeControl } from './colorize-control';
import { GuidePicture } from './guide-picture';

/** Whether all settings of a brush are edited, or only those that strokes can override. */
export type SettingsScope = 'brush' | 'stroke';

/** The controls of a brush in display order, each with the field that it edits. */
export type BrushSettings = [key: string, control: BrushControl][];

/** Builds the controls for all settings of a brush. `selectionArt` can be used for pattern tiles. */
export function brushSettings(
  brush: Brush,
  scope: SettingsScope,
  selectionArt: BrushArt | null,
): BrushSettings {
  // There is no default case, so a type added to the `Brush` union needs its own case here.
  // `scope` matters for art and pattern brushes alone: they leave out stretching and tiles when
  // strokes are edited. The other types give the same controls in both scopes.
  switch (brush.type) {
    case 'calligraphic':
      return calligraphicSettings(brush);
    case 'scatter':
      return scatterSettings(brush);
    case 'art':
      return artSettings(brush, scope);
    case 'pattern':
      return patternSettings(brush, scope, selectionArt);
    case 'bristle':
      return bristleSettings(brush);
  }
}

const percent = (min: number, max: number): NumberRange => ({ unit: '%', min, max });
/**
 * The range is symmetric around zero: `degrees(180)` runs from -180 to 180.
 */
const degrees = (most: number): NumberRange => ({ unit: '°', min: -most, max: most });
const points = (min: number, max: number): NumberRange => ({ unit: ' pt', min, max, step: 0.5 });

/**
 * The brush fields go into the controls unscaled, so roundness is already stored as a percentage
 * from 0 to 100.
 */
function calligraphicSettings({ angle, roundness, size }: CalligraphicBrush): BrushSettings {
  return [
    ['angle', variationControl('Angle', angle, degrees(180))],
    ['roundness', variationControl('Roundness', roundness, percent(0, 100))],
    ['size', variationControl('Size', size, points(0, 1296))],
  ];
}

/**
 * Size and spacing start at 1 percent, while scatter and rotation are signed and can be negative,
 * down to -1000 percent and -360 degrees.
 */
function scatterSettings(brush: ScatterBrush): BrushSettings {
  return [
    ['size', rangeControl('Size', brush.size, percent(1, 1000))],
    ['spacing', rangeControl('Spacing', brush.spacing, percent(1, 10000))],
    ['scatter', rangeControl('Scatter', brush.scatter, percent(-1000, 1000))],
    ['rotation', rangeControl('Rotation', brush.rotation, degrees(360))],
    [
      'rotateRelative',
      formControl({
        label: 'Rotation relative to',
        type: 'select',
        value: brush.rotateRelative,
        options: [
          { value: 'page', label: 'Page' },
          { value: 'path', label: 'Path' },
        ],
      }),
    ],
    ['colorize', colorizeControl(brush.colorize, artOf(brush))],
  ];
}

/**
 * The result is in display order. The stretch settings are spread in between width and flipping,
 * and an empty array takes their place when strokes are edited.
 */
function artSettings(brush: ArtBrush, scope: SettingsScope): BrushSettings {
  return [
    ['width', variationControl('Width', brush.width, percent(1, 1000))],
    ...(scope === 'brush' ? stretchSettings(brush) : []),
    ...flipSettings(brush),
    ['colorize', colorizeControl(brush.colorize, artOf(brush))],
  ];
}

/** Builds the controls for fitting an art brush to a path. */
function stretchSettings({ art, scaling, guides, direction, overlap }: ArtBrush): BrushSettings {
  // The value of this radio group also decides whether the guide fields can be used; `refresh`
  // reads it below.
  const scale = formControl({
    label: 'Scale',
    type: 'radio',
    value: scaling,
    options: [
      { value: 'proportional', label: 'Scale proportionally' },
      { value: 'stretch', label: 'Stretch to fit' },
      { value: 'guides', label: 'Stretch between guides' },
    ],
  });
  // The brush stores guides as fractions of the artwork's length, but the fields show percent. A
  // stored 0.25 appears as 25, and the `guides` entry at the end divides by 100 again, so both
  // conversions must change together.
  const start = numberInput('Start', 100 * guides.start, percent(0, 100));
  const end = numberInput('End', 100 * guides.end, percent(0, 100));
  const guideRow = controlRow('Guides', label('Start', start.el), label('End', end.el));
  const way = formControl({
    label: 'Direction',
    type: 'radio',
    value: direction,
    options: [
      { value: 'right', label: '→ Left to right' },
      { value: 'left', label: '← Right to left' },
      { value: 'down', label: '↓ Top to bottom' },
      { value: 'up', label: '↑ Bottom to top' },
    ],
  });
  // A brush without artwork has no picture; the optional chaining below then skips it, and the
  // number fields still work alone. The picture gets the same two inputs, so it reads and writes
  // the guide positions through them and keeps no copy.
  const picture = art && new GuidePicture(art, [start, end]);
  const stretch = buildElement('div.form-group', scale.el, guideRow, picture?.el, way.el);
  // Brings the guide row and the picture in line with the radio groups. Guides are enabled only
  // while the scale is `guides`, and the picture is redrawn in the selected direction.
  const refresh = (): void => {
    const disabled = scale.read() !== 'guides';
    setDisabled({ el: guideRow }, disabled);
    picture?.show(way.read(), disabled);
  };
  // Events from the controls inside bubble up to this group, so one pair of listeners covers
  // scale, guides and direction. The picture also ends a drag with a bubbling `change` event on a
  // field, which arrives here.
  stretch.addEventListener('input', refresh);
  stretch.addEventListener('change', refresh);
  // Sets the initial state; without this call the picture would stay empty until the first event.
  refresh();
  const folds = formControl({
    label: 'Overlap',
    type: 'radio',
    value: overlap,
    options: [
      { value: 'none', label: 'Allow overlap' },
      { value: 'adjust', label: 'Avoid folds in tight bends' },
    ],
  });
  // Scale, guides and direction share the `stretch` element, which is listed once, under
  // `scaling`. The next two entries carry no element and just supply their values. Overlap stands
  // on its own.
  return [
    ['scaling', { el: stretch, read: scale.read }],
    ['guides', { read: () => ({ start: start.read() / 100, end: end.read() / 100 }) }],
    ['direction', { read: way.read }],
    ['overlap', folds],
  ];
}

function patternSettings(
  brush: PatternBrush,
  scope: SettingsScope,
  selectionArt: BrushArt | null,
): BrushSettings {
  // Tiles belong to the brush itself and are left out for strokes. The `tiles` entry reads as
  // source names such as `keep` or `none`, so its value has to go through `chosenTiles` before it
  // can be stored in a brush.
  return [
    ['scale', variationControl('Scale', brush.scale, percent(1, 10000))],
    ['spacing', numberControl('Spacing', brush.spacing, percent(0, 10000))],
    ...(scope === 'brush' ? tileSettings(brush.tiles, selectionArt) : []),
    [
      'fit',
      formControl({
        label: 'Fit',
        type: 'radio',
        value: brush.fit,
        options: [
          { value: 'stretch', label: 'Stretch to fit' },
          { value: 'space', label: 'Add space to fit' },
          { value: 'approximate', label: 'Keep tile size' },
        ],
      }),
    ],
    ...flipSettings(brush),
    ['colorize', colorizeControl(brush.colorize, artOf(brush))],
  ];
}

/**
 * The order here is the display order of the tile selects. `chosenTiles` also builds its result
 * from this table, so a tile missing here would be missing there, and the cast at its end would
 * hide that from the type checker. `corner` marks the tiles that may continue the side tiles.
 */
const TILES: readonly { key: keyof PatternTiles; label: string; corner?: boolean }[] = [
  { key: 'side', label: 'Side tile' },
  { key: 'outer', label: 'Outer corner', corner: true },
  { key: 'inner', label: 'Inner corner', corner: true },
  { key: 'start', label: 'Start tile' },
  { key: 'end', label: 'End tile' },
];

/** The selected source of each pattern tile. */
export type TileChoices = Readonly<Record<keyof PatternTiles, string>>;

/** Returns the tiles for the selected sources. */
export function chosenTiles(
  choices: TileChoices,
  tiles: PatternTiles,
  selectionArt: BrushArt | null,
): PatternTiles {
  // Looks up the source name in a small table. `none` is not in it, so the lookup gives undefined
  // and the tile becomes null. `selection` also gives null when no artwork is selected.
  const tileOf = (key: keyof PatternTiles): CornerTile => {
    const meant = { keep: asBrushArt(tiles[key]), auto: 'auto', selection: selectionArt } as const;
    return meant[choices[key] as keyof typeof meant] ?? null;
  };
  return Object.fromEntries(TILES.map(({ key }) => [key, tileOf(key)])) as unknown as PatternTiles;
}

/**
 * Builds one group with a select per tile and returns it as a single `tiles` entry.
 */
function tileSettings(tiles: PatternTiles, selectionArt: BrushArt | null): BrushSettings {
  const group = headedGroup('Tiles');
  const choices = TILES.map(({ key, label, corner }) => {
    // Existing artwork starts as `keep`, an `auto` tile as `auto`, and a tile with neither as
    // `none`. Choices that could not be fulfilled are not offered: `keep` needs current artwork
    // and `selection` needs selected artwork.
    const current = asBrushArt(tiles[key]);
    const choice = formControl({
      label,
      type: 'select',
      value: tiles[key] === 'auto' ? 'auto' : current ? 'keep' : 'none',
      options: [
        ...(current ? [{ value: 'keep', label: 'Current artwork' }] : []),
        { value: 'none', label: 'None' },
        ...(corner ? [{ value: 'auto', label: 'Continue side tiles' }] : []),
        ...(selectionArt ? [{ value: 'selection', label: 'Selected artwork' }] : []),
      ],
    });
    group.append(choice.el);
    return [key, choice.read] as const;
  });
  // Collects the selects into one object, for example `{ side: 'keep', outer: 'auto', inner:
  // 'none', … }`, which has the shape of `TileChoices`.
  const read = () => Object.fromEntries(choices.map(([key, readChoice]) => [key, readChoice()]));
  return [['tiles', { el: group, read }]];
}

function bristleSettings(brush: BristleBrush): BrushSettings {
  // The range is 1 to 100 percent unless given; bristle length alone differs, with 25 to 300. The
  // field value is used as it is, without the factor of 100 that the guides need.
  const slider = (
    key: 'length' | 'density' | 'thickness' | 'opacity' | 'stiffness',
    label: string,
    min = 1,
    max = 100,
  ): [string, BrushControl] => [
    key,
    formControl({ label, type: 'range', min, max, unit: '%', value: brush[key] }),
  ];
  const shapes = BRISTLE_SHAPES.map(({ id, label }) => ({ value: id, label }));
  return [
    ['shape', formControl({ label: 'Shape', type: 'select', value: brush.shape, options: shapes })],
    ['size', numberControl('Size', brush.size, points(0.1, 100))],
    slider('length', 'Bristle length', 25, 300),
    slider('density', 'Bristle density'),
    slider('thickness', 'Bristle thickness'),
    slider('opacity', 'Paint opacity'),
    slider('stiffness', 'Stiffness'),
  ];
}

/**
 * Both checkboxes sit in one row, so the row is listed under `flipAlong`, and `flipAcross` has
 * just a reader. The two entries should stay together.
 */
function flipSettings({ flipAlong, flipAcross }: ArtBrush | PatternBrush): BrushSettings {
  const along = formControl({ label: 'Flip along', type: 'checkbox', value: flipAlong });
  const across = formControl({ label: 'Flip across', type: 'checkbox', value: flipAcross });
  const el = controlRow('Flip', buildElement('div.form-checks', along.el, across.el));
  return [
    ['flipAlong', { el, read: along.read }],
    ['flipAcross', { read: across.read }],
  ];
}

/**
 * Wrapping the control in the label element ties the text to it without an id. In `tileSettings`
 * and in `slider`, a local `label` string hides this function.
 */
function label(text: string, control: HTMLElement): HTMLElement {
  return buildElement('label', text, control);
}
