/** Formats a file size: "812 B", "10.0 KB", "3.4 MB". */
export function formatBytes(count: number): string {
  if (!Number.isFinite(count)) return '';
  if (count < 1024) return `${count} B`;
  if (count < 1_048_576) return `${(count / 1024).toFixed(count < 10_240 ? 1 : 0)} KB`;
  return `${(count / 1_048_576).toFixed(1)} MB`;
}
