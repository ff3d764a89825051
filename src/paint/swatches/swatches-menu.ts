/*
 * Describes the menus of the swatches panel as data, with labels, states and functions that call
 * the panel. The enabled and checked states are read from the panel while a menu is being built,
 * so it has to be built again to reflect a later change. The functions reach the panel only when
 * they run and so work on its state at that time. The menu of swatch kinds stands alone and is
 * also nested in the panel menu.
 */
import { swatchesOf } from '../../engines/paint/swatches';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { swatchLibraryMenu } from '../libraries/library-menu';
import { SWATCH_VIEWS } from './swatch-list';
import type { SwatchesPanel } from './swatches-panel';

/**
 * `as const` keeps each `show` value as a literal type, which `setShow` receives unchanged.
 */
const KINDS = [
  { show: 'all', label: 'Show All Swatches' },
  { show: 'color', label: 'Show Color Swatches' },
  { show: 'gradient', label: 'Show Gradient Swatches' },
  { show: 'pattern', label: 'Show Pattern Swatches' },
] as const;

/** The menu that filters the panel by kind of swatch. */
export function swatchKindsMenu(panel: SwatchesPanel): MenuSpec[] {
  return KINDS.map(({ show, label }) => ({
    label,
    choice: true,
    checked: panel.show === show,
    run: () => panel.setShow(show),
  }));
}

/** The panel menu. */
export function swatchesMenu(panel: SwatchesPanel): MenuSpec[] {
  const { app, editor, selected } = panel;
  const open = !!editor;
  // False without a document as well as with nothing selected on the canvas. This is the selection
  // of artwork, while `selected` holds that of the panel.
  const hasArtwork = !!editor?.hasSelection();
  // An empty document has nothing to save or export as a library.
  const hasSwatches = !!editor && swatchesOf(editor.doc).length > 0;
  // Duplicating needs one swatch and merging two. Deleting and the options go by `selected`
  // instead, which can also hold the ids of groups.
  const count = panel.selectedSwatchIds().length;
  return [
    { label: 'New Swatch...', enabled: open, run: () => panel.newSwatch() },
    { label: 'New Color Group...', enabled: open, run: () => panel.newGroup() },
    { label: 'Duplicate Swatch', enabled: count > 0, run: () => panel.duplicateSelected() },
    { label: 'Merge Swatches', enabled: count > 1, run: () => panel.mergeSelected() },
    { label: 'Delete Swatch', enabled: selected.size > 0, run: () => panel.deleteSelected() },
    {
      label: 'Ungroup Color Group',
      enabled: panel.selectedGroupIds().length > 0,
      run: () => panel.ungroupSelected(),
    },
    '-',
    { label: 'Select All Unused', enabled: open, run: () => panel.selectUnused() },
    { label: 'Add Used Colors', enabled: open, run: () => panel.addUsedColors() },
    { label: 'Add Selected Colors', enabled: hasArtwork, run: () => panel.addSelectedColors() },
    {
      label: 'Add Selected Colors as Global Swatches',
      enabled: hasArtwork,
      // Unlike the plain entry above, this also links the selected artwork to the new swatches.
      run: () => panel.addSelectedColors('global'),
    },
    {
      label: 'Add Selected Colors as Color Group',
      enabled: hasArtwork,
      run: () => panel.addSelectedColors('group'),
    },
    '-',
    { label: 'Edit Color Group...', enabled: !!panel.editableGroup(), run: () => panel.editColorGroup() },
    'color.spotColors',
    '-',
    { label: 'Sort by Name', enabled: open, run: () => panel.sortBy('name') },
    { label: 'Sort by Kind', enabled: open, run: () => panel.sortBy('kind') },
    '-',
    { label: 'Show Find Field', checked: panel.findShown, run: () => panel.setFindShown(!panel.findShown) },
    { label: 'Show Swatch Kinds', submenu: swatchKindsMenu(panel) },
    '-',
    ...SWATCH_VIEWS.map(({ id, label }) => ({
      label,
      choice: true,
      checked: panel.view === id,
      // The entries come from the same table as the types of the view ids, so a view added there
      // appears here by itself.
      run: () => panel.setView(id),
    })),
    '-',
    { label: 'Swatch Options...', enabled: selected.size === 1, run: () => panel.editSelected() },
    '-',
    {
      label: 'Open Swatch Library',
      submenu: swatchLibraryMenu(app, library => panel.openLibraryFromMenu(library)),
    },
    { label: 'Save Swatch Library...', enabled: hasSwatches, run: () => panel.saveSwatchLibrary() },
    { label: 'Export Swatch Library...', enabled: hasSwatches, run: () => panel.exportLibrary() },
    {
      label: 'Export as Swatch Exchange File...',
      enabled: hasSwatches,
      run: () => panel.exportLibrary('tqwx'),
    },
    { label: 'Import Swatch Library...', enabled: open, run: () => panel.importLibrary() },
  ];
}
