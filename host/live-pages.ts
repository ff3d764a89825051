import type { WebSocket } from 'ws';
import type { Person } from './people';
import type { Routes } from './routes';

/**
 * Tells pages which other pages of the same person are open, in any browser. Each page holds a web socket
 * open and sends nothing; the system closes it when the page is gone, even after a crash.
 */
export function addLivePages(routes: Routes): void {
  const pages = new Map<WebSocket, { person: Person; session: string }>();
  routes.connect('/host/live', ({ person, query }) => socket => {
    pages.set(socket, { person, session: query.get('session') ?? '' });
    socket.on('close', () => pages.delete(socket));
  });
  routes.answer('POST /host/live', async ({ person }) =>
    [...pages.values()].filter(page => page.person === person).map(({ session }) => session),
  );
}
