import type { DocumentView } from '../../core/document/document-view';
import { textOutlinesForIds } from '../../io/text-outlines';
import type { App } from '../../shell/app/app';
import type { FlattenOptions } from './flatten-transparency';
import type { FlattenerPreset } from './flattener-preset';

/** Converts a flattener preset to options for the given nodes. */
export async function flattenOptions(
  app: Pick<App, 'textOutlines'>,
  doc: DocumentView,
  ids: readonly string[],
  values: FlattenerPreset,
): Promise<FlattenOptions> {
  const { balance, lineArtPpi, gradientPpi, antialias, strokesToOutlines, clipComplex } = values;
  const options: FlattenOptions = { balance, antialias, strokesToOutlines, clipComplex };
  options.resolution = lineArtPpi;
  options.gradientResolution = gradientPpi;
  if (values.textToOutlines) options.textOutlines = await textOutlinesForIds(app, doc, { ids });
  return options;
}
