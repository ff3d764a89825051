import { loadOnce } from '../../base/load-once';
import type { ExportFormat } from '../../io/exporters';

const writing = loadOnce(() => import('./write-eps'));
const asking = loadOnce(() => import('./eps-options'));

export const epsFormat: ExportFormat = {
  label: 'EPS (eps)',
  title: 'EPS',
  ext: 'eps',
  mime: 'application/postscript',
  defaults: {
    level: 3,
    colorMode: 'rgb',
    preview: 'tiff',
    textOutlines: true,
    flattener: 'Medium Resolution',
  },
  options: async (...given) => (await asking()).epsOptions(...given),
  render: async (...given) => (await writing()).exportEps(...given),
};
