import { isPhone, platformName } from './device.ts';

const albumName = 'Kovrelin';

/** Puts a drawing into the phone's photo gallery; a browser downloads it. */
export async function saveToGallery(drawing: HTMLCanvasElement, fileName: string): Promise<void> {
  if (!isPhone()) return download(drawing, fileName);
  const { Media } = await import('@capacitor-community/media');
  const photo = { path: drawing.toDataURL('image/png'), fileName };
  if (platformName() === 'ios') {
    await Media.savePhoto(photo);
    return;
  }
  // Android takes a photo only into an album.
  const findAlbum = async () => (await Media.getAlbums()).albums.find(({ name }) => name === albumName);
  let album = await findAlbum();
  if (!album) {
    await Media.createAlbum({ name: albumName });
    album = await findAlbum();
  }
  if (!album) throw new Error(`The gallery has no album "${albumName}".`);
  await Media.savePhoto({ ...photo, albumIdentifier: album.identifier });
}

async function download(drawing: HTMLCanvasElement, fileName: string): Promise<void> {
  const picture = await new Promise<Blob | null>((resolve) => drawing.toBlob(resolve, 'image/png'));
  if (!picture) throw new Error('The web view cannot make a picture of the drawing.');
  const link = document.createElement('a');
  link.href = URL.createObjectURL(picture);
  link.download = `${fileName}.png`;
  link.click();
  // The browser still reads it after the click.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}
