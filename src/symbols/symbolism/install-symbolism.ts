/*
 * Registers a tool in the app for each entry of SYMBOLISM_TOOLS without loading its class. Each
 * loader first awaits the symbol artwork, then imports the classes and picks the one for its key.
 */
import { lazyTool } from '../../editing/gestures/lazy-tool';
import type { ToolHost } from '../../editing/gestures/tool';
import type { App } from '../../shell/app/app';
import { symbolArtwork } from '../symbol-kinds';
import type { SymbolismToolKey } from './symbolism-options';
import type { SymbolismTool } from './symbolism-tool';
import { SYMBOLISM_TOOLS } from './symbolism-tool-list';

/** Installs the symbolism tools: brushes that spray symbols and change many instances at once. */
export function installSymbolism(app: App): void {
  for (const { key, ...described } of SYMBOLISM_TOOLS)
    app.registerTool(
      lazyTool(described, async () => {
        // The tools measure instances, which requires this module.
        await symbolArtwork();
        return (await toolClasses())[key];
      }),
    );
}

/**
 * Maps each tool key to its class. The Record type makes a key without a class a type error, so a
 * new key in SymbolismToolKey also needs an entry here.
 */
async function toolClasses(): Promise<Record<SymbolismToolKey, new (app: ToolHost) => SymbolismTool>> {
  const [tools, { SymbolSprayerTool }] = await Promise.all([
    import('./symbolism-tools'),
    import('./symbol-sprayer-tool'),
  ]);
  return {
    sprayer: SymbolSprayerTool,
    shifter: tools.SymbolShifterTool,
    scruncher: tools.SymbolScruncherTool,
    sizer: tools.SymbolSizerTool,
    spinner: tools.SymbolSpinnerTool,
    stainer: tools.SymbolStainerTool,
    screener: tools.SymbolScreenerTool,
    styler: tools.SymbolStylerTool,
  };
}
