import {
  soundDataSet,
  soundDataSets,
  soundFilled,
  soundVariables,
  withSoundLooks,
} from './automation/variables/check-variables';
import { keptStyleFields, registerNodeCheck, registerRootCheck } from './files/format/node-checks';
import { soundFileInfo } from './files/info/file-info';
import { soundSvgFilters } from './filters/document-svg-filters';
import { withSoundLink } from './io/pictures/check-image-link';
import { withSoundOptions } from './live/along-path/check-on-path';
import { withSoundBlend } from './live/blend/check-blend';
import { checkDimension } from './live/dimension/check-dimension';
import { withSoundEnvelope } from './live/envelope/check-envelope';
import { checkFlare } from './live/flare/check-flare';
import { soundGraphDesigns, withSoundGraph } from './live/graph/check-graph';
import { withSoundZones } from './live/interlace/check-zones';
import { checkMesh } from './live/mesh-tools/check-mesh';
import { soundPerspective, withSoundAttachment } from './live/perspective/check-perspective';
import { withSoundPaint } from './live/regions/check-paint-regions';
import { withSoundRepeat } from './live/repeat/check-repeat';
import { withSoundTrace } from './live/trace/check-trace';
import { withSoundEditState } from './paint/patterns/editing/check-edit-layer';
import { registerSymbolChecks } from './symbols/check-symbols';

/**
 * Registers the features' checks for their data in records (see `files/format/check-records.ts`). The host
 * runs them, too, so they must not depend on a page.
 */
export function registerRecordChecks(): void {
  for (const check of [
    withSoundRepeat,
    withSoundOptions,
    withSoundBlend,
    withSoundEnvelope,
    withSoundZones,
    withSoundPaint,
    withSoundGraph,
    withSoundTrace,
    withSoundAttachment,
  ])
    registerNodeCheck('group', check);
  registerNodeCheck('mesh', checkMesh);
  registerNodeCheck('flare', checkFlare);
  registerNodeCheck('dimension', checkDimension);
  registerNodeCheck('layer', withSoundEditState);
  registerNodeCheck('image', withSoundLink);
  registerNodeCheck('text', withSoundLooks);
  registerRootCheck('info', soundFileInfo);
  registerRootCheck('svgFilters', soundSvgFilters);
  registerRootCheck('graphDesigns', soundGraphDesigns);
  registerRootCheck('perspective', soundPerspective);
  registerRootCheck('variables', soundVariables);
  registerRootCheck('dataSets', soundDataSets);
  registerRootCheck('dataSet', soundDataSet);
  registerRootCheck('filled', soundFilled);
  registerSymbolChecks();
  keptStyleFields.add('spineStyle');
}
