import { describe, expect, it } from 'vitest';
import { createHostBridge } from './host-bridge';
import { createNativeOperations } from './native-operations';

type Request = Record<string, string | number>;

/** A host that answers every request as told and keeps what it got. */
function connect(answer: (request: Request) => object) {
  const page = new EventTarget() as Window;
  const bridge = createHostBridge(page);
  const native = createNativeOperations(bridge);
  const requests: Request[] = [];
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = ({ data }) => {
    const request = JSON.parse(data);
    requests.push(request);
    port1.postMessage(JSON.stringify({ id: request.id, ...answer(request) }));
  };
  const handOver = (data = 'CIRRANE_TESSARY_LOCAL_PORT', ports = [port2]) =>
    page.dispatchEvent(new MessageEvent('message', { data, ports }));
  return { bridge, native, requests, host: port1, handOver };
}

describe('the channel to the host', () => {
  it('keeps requests until the port arrives, and no more than 32', async () => {
    const { bridge, native, requests, handOver } = connect(() => ({ ok: true, result: 'done' }));
    const printed = native.print();
    for (let i = 1; i < 32; i++) bridge.postMessage(JSON.stringify({ id: `x${i}` }));
    expect(() => bridge.postMessage('{}')).toThrow('Android канал недоступен');
    expect(() => bridge.postMessage('x'.repeat(100_001))).toThrow('Недопустимый запрос');
    handOver('other');
    expect(requests).toEqual([]);
    handOver();
    expect(await printed).toBe('done');
    expect(requests[0]).toEqual({ id: '1', action: 'print' });
  });

  it('passes the commands of the host on', async () => {
    const { host, handOver } = connect(() => ({}));
    const heard = new Promise(resolve =>
      window.addEventListener('tessary-native-command', event => resolve(event.detail), { once: true }),
    );
    handOver();
    host.postMessage('no JSON');
    host.postMessage('{"event":"command","command":"app.pause"}');
    expect(await heard).toBe('app.pause');
  });
});

describe('exporting', () => {
  it('sends a file in chunks that the host joins again', async () => {
    const { native, requests, handOver } = connect(() => ({ ok: true, result: 7 }));
    handOver();
    const bytes = crypto.getRandomValues(new Uint8Array(65_536));
    const data = new Blob([bytes, 'z']);
    expect(await native.exportBlob(data, 'a.pdf')).toBe(7);
    expect(requests.map(request => request.action)).toEqual([
      'exportStart',
      'exportChunk',
      'exportChunk',
      'exportFinish',
    ]);
    expect(requests[0]).toMatchObject({ name: 'a.pdf', size: 65_537 });
    const sent = requests.slice(1, 3).map(request => atob(String(request.data)));
    expect(sent[0]).toHaveLength(65_536);
    expect(sent[0].charCodeAt(12_345)).toBe(bytes[12_345]);
    expect(sent[1]).toBe('z');
  });

  it('tells the host to drop a file that it refused half-way', async () => {
    const { native, requests, handOver } = connect(({ action }) => ({ ok: action !== 'exportChunk' }));
    handOver();
    await expect(native.exportBlob(new Blob(['a']), 'a')).rejects.toThrow('Ошибка Android');
    expect(requests.at(-1)).toMatchObject({ action: 'exportAbort', token: requests[0].token });
    await expect(native.exportBlob(new Blob([]), 'a')).rejects.toThrow('от 1 байта');
  });

  it('fails without a host', async () => {
    await expect(createNativeOperations(undefined).closeApp()).rejects.toThrow('Android канал недоступен');
  });
});
