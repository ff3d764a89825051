import { transformHooks } from '../bounds/transform-hooks';
import { registerLiveKind } from '../document/live-kinds';
import { appearanceKind, transformAppearancePaints } from './appearance-kind';
import { groupEffectsKind } from './group-effects';

/** The live kinds that belong to the core. Importing this module is what registers them. */
registerLiveKind('appearance', appearanceKind);
registerLiveKind('groupEffects', groupEffectsKind);
transformHooks.push(transformAppearancePaints);
