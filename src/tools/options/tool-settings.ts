import type { FormField } from '../../shell/ui/dialog-types';

/** What can be set of a tool while it is in hand. */
export interface ToolSettings {
  /** With the values of now. */
  fields: FormField[];
  set(key: string, value: unknown): void;
}

declare module '../../editing/gestures/tool' {
  interface Tool {
    /** The settings that the Properties panel shows while nothing is selected. */
    settings?(): ToolSettings;
  }
}
