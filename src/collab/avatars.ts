const AVATAR_COLORS = [
  '#d9480f',
  '#1971c2',
  '#2b8a3e',
  '#ae3ec9',
  '#e8590c',
  '#0c8599',
  '#c2255c',
  '#5f3dc4',
  '#5c940d',
  '#1864ab',
];

/** Returns one of ten colors, the same for a person on every page. */
export function avatarColor(id = ''): string {
  let hash = 2166136261;
  for (const character of id) hash = Math.imul(hash ^ character.charCodeAt(0), 16777619);
  return AVATAR_COLORS[Math.abs(hash) % AVATAR_COLORS.length];
}

export function avatarInitial(name: string): string {
  const trimmed = name.trim();
  return (/[a-z0-9]/i.exec(trimmed)?.[0] ?? [...trimmed][0] ?? '?').toUpperCase();
}
