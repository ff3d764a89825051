import type { App } from '../shell/app/app';

/** Provides the running app to file writers that don't receive it as an argument. Empty in some tests. */
export const ioContext: { app?: App } = {};
