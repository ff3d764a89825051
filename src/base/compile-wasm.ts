import { UserError } from './user-error';

/** Downloads and compiles a module, while it arrives where the platform can do that. `failure` tells people. */
export async function compileWasm(url: URL, failure: string): Promise<WebAssembly.Module> {
  const response = await fetch(url);
  if (!response.ok) throw new UserError(failure);
  const isModule = response.headers.get('content-type')?.includes('application/wasm');
  if (isModule && WebAssembly.compileStreaming) {
    const copy = response.clone();
    try {
      return await WebAssembly.compileStreaming(copy);
    } catch {
      // The whole file may still compile.
    }
  }
  return WebAssembly.compile(await response.arrayBuffer());
}
