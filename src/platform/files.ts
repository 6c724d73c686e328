/** Text files in one directory of the app. In a browser they lie in the web view's database. */
export interface Files {
  /** Null when there is no such file. */
  read(name: string): Promise<string | null>;
  write(name: string, text: string): Promise<void>;
  /** Does nothing when there is no such file. */
  remove(name: string): Promise<void>;
  removeAll(): Promise<void>;
}

export class DeviceFiles implements Files {
  constructor(private readonly directoryName: string) {}

  async read(name: string): Promise<string | null> {
    const { Directory, Encoding, Filesystem } = await import('@capacitor/filesystem');
    const file = { path: this.#path(name), directory: Directory.Data, encoding: Encoding.UTF8 };
    const found = await unlessMissing(Filesystem.readFile(file));
    return found && (found.data as string);
  }

  async write(name: string, text: string): Promise<void> {
    const { Directory, Encoding, Filesystem } = await import('@capacitor/filesystem');
    await Filesystem.writeFile({
      path: this.#path(name),
      directory: Directory.Data,
      encoding: Encoding.UTF8,
      data: text,
      recursive: true,
    });
  }

  async remove(name: string): Promise<void> {
    const { Directory, Filesystem } = await import('@capacitor/filesystem');
    await unlessMissing(Filesystem.deleteFile({ path: this.#path(name), directory: Directory.Data }));
  }

  async removeAll(): Promise<void> {
    const { Directory, Filesystem } = await import('@capacitor/filesystem');
    await unlessMissing(
      Filesystem.rmdir({ path: this.directoryName, directory: Directory.Data, recursive: true }),
    );
  }

  #path(name: string): string {
    return `${this.directoryName}/${name}`;
  }
}

async function unlessMissing<T>(action: Promise<T>): Promise<T | null> {
  try {
    return await action;
  } catch (error) {
    const { code, message } = error as { code?: string; message: string };
    if (code === 'OS-PLUG-FILE-0008' || message.includes('does not exist')) return null;
    throw error;
  }
}
