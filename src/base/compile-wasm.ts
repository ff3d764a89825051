import { UserError } from './user-error';

/**
 * Downloads and compiles a WebAssembly module, if possible while it is still downloading. `failure` is the
 * message shown if the download fails.
 */
export async function compileWasm(url: URL, failure: string): Promise<WebAssembly.Module> {
  const response = await fetch(url);
  if (!response.ok) throw new UserError(failure);
  const isModule = response.headers.get('content-type')?.includes('application/wasm');
  if (isModule && WebAssembly.compileStreaming) {
    const copy = response.clone();
    try {
      return await WebAssembly.compileStreaming(copy);
    } catch {
      // Compiling the complete file may still work.
    }
  }
  return WebAssembly.compile(await response.arrayBuffer());
}
