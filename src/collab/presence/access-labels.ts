import type { PresenceEntry } from '../protocol/records';
import { ROLE_LABELS } from '../protocol/roles';

type Access = Pick<PresenceEntry, 'role' | 'review'>;

/** What somebody may do, for others. */
export function memberRoleLabel({ role, review }: Access): string {
  return review && role === 'commenter' ? 'Reviewing' : (ROLE_LABELS[role] ?? ROLE_LABELS.viewer);
}

/** The same for the user. */
export function shareStatusLabel(session: Access | null): string {
  if (!session) return '';
  return session.role === 'viewer' ? 'View only' : memberRoleLabel(session);
}
