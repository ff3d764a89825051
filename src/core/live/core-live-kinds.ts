import { transformHooks } from '../bounds/transform-hooks';
import { appearanceKind, transformAppearancePaints } from './appearance-kind';
import { groupEffectsKind } from './group-effects';
import { registerLiveKind } from './live-kinds';

/** Registers the live kinds of the core when it is imported. */
registerLiveKind('appearance', appearanceKind);
registerLiveKind('groupEffects', groupEffectsKind);
transformHooks.push(transformAppearancePaints);
