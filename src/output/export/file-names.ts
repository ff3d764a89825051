/**
 * Gives the files of one export names that differ, also where disks don't tell capitals from small letters. Files of one
 * name would take each other's place in a folder or an archive.
 */
export class FileNames {
  private readonly taken = new Set<string>();

  /** The name itself, or with the first number that is free. */
  free(stem: string, extension: string): string {
    let name = `${stem}.${extension}`;
    for (let i = 2; this.taken.has(name.toLowerCase()); i++) name = `${stem}-${i}.${extension}`;
    this.taken.add(name.toLowerCase());
    return name;
  }
}
