import { HostError } from './host-error';
import type { People, Person } from './people';
import type { Routes } from './routes';

const CLOSED =
  "This browser isn't known here yet. Open the address that Tessary printed last where it was started, or ask whoever " +
  'started it for one of your own. Each address lets one browser in, which is known from then on.';

/**
 * Lets a browser in that sends its secret or the key of an invitation address. The secret travels in a header
 * and is kept in the page's own storage, which pages at other ports of this machine can't read.
 */
export function addEntrance(
  routes: Routes,
  people: People,
  { onEntered, service }: { onEntered(person: Person): Promise<void>; service: { isLocal: boolean } | null },
): void {
  routes.answerAnyone('POST /host/enter', async ({ request }) => {
    const given = (name: string) => String(request.headers[name] ?? '');
    const known = people.withSecret(given('x-tessary-secret'));
    if (known) return access(known);
    const secret = await people.enter(given('x-tessary-key'));
    const entered = secret && people.withSecret(secret);
    if (!entered) throw new HostError(403, 'unknown_browser', CLOSED);
    await onEntered(entered.person);
    return { ...access(entered), secret };
  });

  // The answer includes the host's address, so another server can't relay it as its own.
  routes.answerAnyone('POST /host/prove', async ({ query, request }) =>
    people.proofFor(query.get('browser') ?? '', `${request.headers.host} ${query.get('challenge')}`),
  );

  const access = ({ person, token }: { person: Person; token: string }) => ({
    token,
    username: person.name,
    uuid: person.uuid,
    // Only the owner can use a path on this disk.
    folder: person === people.owner ? person.files.folder : null,
    service,
  });
}
