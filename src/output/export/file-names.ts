/** Generates unique file names for one export. Ignores case, as some file systems do. */
export class FileNames {
  private readonly taken = new Set<string>();

  /** Returns the file name, with a number appended if it is taken. */
  free(stem: string, extension: string): string {
    let name = `${stem}.${extension}`;
    for (let i = 2; this.taken.has(name.toLowerCase()); i++) name = `${stem}-${i}.${extension}`;
    this.taken.add(name.toLowerCase());
    return name;
  }
}
