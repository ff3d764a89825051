import type { App } from '../shell/app/app';

/** Leads writers of files that are handed no `App` to the running one; empty where a test has none. */
export const ioContext: { app?: App } = {};
