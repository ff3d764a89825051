import { HostError } from './host-error';
import type { People, Person } from './people';
import type { Operation, Routes } from './routes';

/** What the host's features need to let people in and to send them away. */
export interface Invitations {
  people: People;
  /** A new address that lets one browser of this person in. */
  addressFor(person: Person): Promise<string>;
  /** Ends what a person has open. */
  disconnect(person: Person): void;
}

/** Whoever started the host gives others an address of their own, sees who has one, and takes it back. */
export function addInvitations(routes: Routes, { people, addressFor, disconnect }: Invitations): void {
  const forOwner = (route: string, run: Operation) =>
    routes.answer(route, async call => {
      if (call.person === people.owner) return run(call);
      throw new HostError(403, 'forbidden', 'Only who started Tessary says who comes in.');
    });
  /** Who is meant; the owner's own access is never in question. */
  const guest = (query: URLSearchParams) => {
    const person = people.withUuid(query.get('uuid') ?? '');
    if (person === people.owner) throw new HostError(403, 'forbidden', 'You started Tessary yourself.');
    return person;
  };

  forOwner('POST /host/people', async () => {
    const others = people.all.filter(person => person !== people.owner);
    return others.map(person => ({ uuid: person.uuid, name: person.name, access: people.hasAccess(person) }));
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
