import { transformHooks } from '../bounds/transform-hooks';
import { appearanceKind, transformAppearancePaints } from './appearance-kind';
import { groupEffectsKind } from './group-effects';
import { registerLiveKind } from './live-kinds';

/** The live kinds that belong to the core. Importing this module is what registers them. */
registerLiveKind('appearance', appearanceKind);
registerLiveKind('groupEffects', groupEffectsKind);
transformHooks.push(transformAppearancePaints);
