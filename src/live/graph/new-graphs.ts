import { declarePreferences } from '../../core/document/preferences';
import type { App } from '../../shell/app/app';
import { GRAPH_DEFAULTS, type StoredGraphOptions } from './graph-record';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The last size entered for a plot area, in points. */
    lastGraphSize: { w: number; h: number };
    /** The default options of new graphs. */
    graphOptions: StoredGraphOptions | undefined;
  }
}

declarePreferences({ lastGraphSize: { w: 250, h: 150 } });

/** Returns the options for a new graph. */
export function newGraphOptions({ prefs }: App): StoredGraphOptions {
  return lookOf(prefs.get('graphOptions') ?? {});
}

/** Saves the options of a graph as the default for new ones. */
export function rememberLook({ prefs }: App, options: StoredGraphOptions): void {
  prefs.set('graphOptions', lookOf(options));
}

/** Removes options that only suit the current data, such as the range of the value axis. */
function lookOf({ value, ...options }: StoredGraphOptions): StoredGraphOptions {
  const { tickLength, tickCount } = { ...GRAPH_DEFAULTS.value, ...value };
  return { ...options, value: { tickLength, tickCount }, series: {} };
}
