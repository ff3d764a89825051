import { askHost, enterHostAgain, type HostAccess, pageBuild } from './host-access';

const RETRY = 3000;

/**
 * A page's connection to the host. After an interruption, nothing is sent until the host has proved its
 * identity and signed in the same user again.
 */
export class HostLine {
  private token: string;
  private readonly uuid: string;
  private isBroken = false;
  private returning: Promise<void> | null = null;

  constructor({ token, uuid }: HostAccess) {
    this.token = token;
    this.uuid = uuid;
  }

  /** Sends a request and returns the response. Throws errors with `code`, `status`, and message. */
  async ask(
    operation: string,
    query: Record<string, string>,
    body?: BodyInit,
    signal?: AbortSignal,
  ): Promise<Response> {
    if (this.isBroken) await this.comeBack();
    const used = this.token;
    const request = { headers: { 'X-Tessary-Token': used }, body, signal };
    const response = await askHost(operation, query, request).catch(error => {
      if (!signal?.aborted) this.isBroken = true;
      throw error;
    });
    if (response.status === 204) throw Object.assign(new Error('File not found'), { code: 'not_found' });
    if (response.ok) return response;
    const { code, message } = await response.json().catch(() => ({}));
    if (code === 'wrong_token') {
      await this.comeBack();
      if (this.token !== used) return this.ask(operation, query, body, signal);
    }
    throw Object.assign(new Error(message || response.statusText), { code, status: response.status });
  }

  async answer(...question: Parameters<HostLine['ask']>) {
    return (await this.ask(...question)).json();
  }

  /**
   * Tells the host that this page is running, for as long as the connection lasts. Also detects when the host
   * stops.
   */
  announce(session: string): void {
    const socket = this.socketAt('/host/live', { session });
    const retry = () => setTimeout(() => this.comeBack().then(() => this.announce(session), retry), RETRY);
    socket.onclose = () => {
      this.isBroken = true;
      retry();
    };
  }

  /** Opens a web socket. Rejects if that fails. */
  async connect(path: string, query: Record<string, string>): Promise<WebSocket> {
    if (this.isBroken) await this.comeBack();
    const socket = this.socketAt(path, query);
    await new Promise((resolve, reject) => {
      socket.onopen = resolve;
      socket.onclose = () => {
        this.isBroken = true;
        reject(new Error('The line could not be opened.'));
      };
    });
    return socket;
  }

  private socketAt(path: string, query: Record<string, string>): WebSocket {
    const address = new URL(`${path}?${new URLSearchParams({ ...query, page: pageBuild() })}`, location.href);
    return new WebSocket(address.href.replace('http', 'ws'), ['tessary', this.token]);
  }

  private comeBack(): Promise<void> {
    this.returning ??= this.meetAgain().finally(() => {
      this.returning = null;
    });
    return this.returning;
  }

  private async meetAgain(): Promise<void> {
    const { token, uuid } = await enterHostAgain();
    if (uuid !== this.uuid)
      throw new Error('This browser has become that of somebody else. Reload the page.');
    this.token = token;
    this.isBroken = false;
  }
}
