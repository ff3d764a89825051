import { HostError } from './host-error';
import type { People, Person } from './people';
import type { Operation, Routes } from './routes';

/** What inviting people and withdrawing their access needs. */
export interface Invitations {
  people: People;
  /** Creates a new address that lets one browser of this person in. */
  addressFor(person: Person): Promise<string>;
  /** Closes all connections of a person. */
  disconnect(person: Person): void;
}

/** Lets the owner of the host invite others, list them, and withdraw their access. */
export function addInvitations(routes: Routes, { people, addressFor, disconnect }: Invitations): void {
  const forOwner = (route: string, run: Operation) =>
    routes.answer(route, async call => {
      if (call.person === people.owner) return run(call);
      throw new HostError(403, 'forbidden', 'Only who started Tessary says who comes in.');
    });
  /** Finds the person that a request names. Throws for the owner, whose access can't be changed. */
  const guest = (query: URLSearchParams) => {
    const person = people.withUuid(query.get('uuid') ?? '');
    if (person === people.owner) throw new HostError(403, 'forbidden', 'You started Tessary yourself.');
    return person;
  };

  forOwner('POST /host/people', async () => {
    const [, ...others] = people.acquaintances;
    return others.map(({ uuid, name, isWelcome }) => ({ uuid, name, access: isWelcome }));
  });
  forOwner('POST /host/invite', async ({ query }) =>
    addressFor(await people.invite(query.get('name') ?? '')),
  );
  forOwner('POST /host/readdress', async ({ query }) => addressFor(guest(query)));
  forOwner('POST /host/withdraw', async ({ query }) => {
    const person = guest(query);
    await people.withdraw(person);
    disconnect(person);
  });
}
