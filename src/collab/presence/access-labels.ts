import type { PresenceEntry } from '../../engines/sharing/records';
import { ROLE_LABELS } from '../../engines/sharing/roles';

type Access = Pick<PresenceEntry, 'role' | 'review' | 'guest'>;

/** What somebody may do, for others, who also learn whose name is only what they typed. */
export function memberRoleLabel({ role, review, guest }: Access): string {
  const label = review && role === 'commenter' ? 'Reviewing' : (ROLE_LABELS[role] ?? ROLE_LABELS.viewer);
  return guest ? `${label} · guest` : label;
}

/** The same for the user. */
export function shareStatusLabel(session: Access | null): string {
  if (!session) return '';
  return session.role === 'viewer' ? 'View only' : memberRoleLabel(session);
}
