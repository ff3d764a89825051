import type { DocumentView } from '../core/document/document-view';
import { printedLayers } from '../core/editor/export-region';
import { documentRasterSettings } from '../effects/raster/document-raster-settings';
import { filterResolution } from '../effects/raster/filter-pictures';

/** Nobody sees that a few pixels are missing. */
const NEARLY = 0.95;

/** Tells of objects so large that their filters had fewer pixels than the document asks for, once files are made. */
export function coarseFilters(doc: DocumentView): string | false {
  const { resolution } = documentRasterSettings(doc);
  const coarse: number[] = [];
  for (const id of printedLayers(doc))
    doc.walk(node => {
      const ppi = node.hidden || !node.effects?.length ? null : filterResolution(node);
      if (ppi !== null && ppi < NEARLY * resolution) coarse.push(ppi);
      return !node.hidden;
    }, id);
  if (!coarse.length) return false;
  const ppi = `${Math.round(Math.min(...coarse))} ppi in place of ${resolution}`;
  if (coarse.length === 1) return `One object is so large that its filters have ${ppi}.`;
  return `${coarse.length} objects are so large that their filters have as few as ${ppi}.`;
}
