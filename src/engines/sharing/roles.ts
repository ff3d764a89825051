export type Role = 'owner' | 'editor' | 'commenter' | 'viewer';

/** The roles that an invitation can give. If a person has two, the earlier one in this list applies. */
export const INVITE_ROLES = ['editor', 'commenter', 'viewer'] as const;
export type InviteRole = (typeof INVITE_ROLES)[number];

export const ROLE_LABELS: Readonly<Record<Role, string>> = {
  owner: 'Owner',
  editor: 'Can edit',
  commenter: 'Can comment',
  viewer: 'Can view',
};

const SENTENCES: Readonly<Partial<Record<string, string>>> = {
  owner: 'you own this document',
  editor: 'you can edit',
  commenter: 'you can view and comment',
};

export const roleSentence = (role: string): string => SENTENCES[role] ?? 'you can view';

export const canEditRole = (role: string): boolean => role === 'owner' || role === 'editor';

export const canCommentRole = (role: string): boolean => canEditRole(role) || role === 'commenter';

export const isInviteRole = (role: unknown): role is InviteRole =>
  (INVITE_ROLES as readonly unknown[]).includes(role);
