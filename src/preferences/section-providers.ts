import type { App } from '../shell/app/app';
import type { ProvidedPreferenceSection } from './preference-sections';

/** Features add functions here that create their sections. */
export const preferenceSectionProviders: ((app: App) => ProvidedPreferenceSection)[] = [];
