import type { PresenceEntry } from '../../engines/sharing/records';
import { ROLE_LABELS } from '../../engines/sharing/roles';

type Access = Pick<PresenceEntry, 'role' | 'review' | 'guest'>;

/** Describes another participant's access. Guests are marked, since their names are unverified. */
export function memberRoleLabel({ role, review, guest }: Access): string {
  const label = review && role === 'commenter' ? 'Reviewing' : (ROLE_LABELS[role] ?? ROLE_LABELS.viewer);
  return guest ? `${label} · guest` : label;
}

/** Describes the user's own access. */
export function shareStatusLabel(session: Access | null): string {
  if (!session) return '';
  return session.role === 'viewer' ? 'View only' : memberRoleLabel(session);
}
