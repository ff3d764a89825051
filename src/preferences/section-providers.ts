import type { App } from '../shell/app/app';
import type { ProvidedPreferenceSection } from './preference-sections';

/** Features add the functions that make their sections. */
export const preferenceSectionProviders: ((app: App) => ProvidedPreferenceSection)[] = [];
