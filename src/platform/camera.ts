import { App } from '@capacitor/app';
import { attempt, isPhone } from './device.ts';

const longestSide = 2048;
const quality = 75;

/** Takes one picture and gives it as a data URL of a JPEG; null when the driver changed their mind. */
export type TakePhoto = () => Promise<string | null>;

export const takePhoto: TakePhoto = () => (isPhone() ? photoFromCamera() : photoFromFile());

async function photoFromCamera(): Promise<string | null> {
  const { Camera, CameraDirection, CameraResultType, CameraSource } = await import('@capacitor/camera');
  try {
    const { dataUrl } = await Camera.getPhoto({
      source: CameraSource.Camera,
      direction: CameraDirection.Rear,
      resultType: CameraResultType.DataUrl,
      quality,
      width: longestSide,
      height: longestSide,
      allowEditing: false,
      // Android gives the pixels without the note of how the phone was held.
      correctOrientation: true,
      saveToGallery: false,
    });
    return dataUrl ?? null;
  } catch (error) {
    if (error instanceof Error && /cancel/i.test(error.message)) return null;
    throw error;
  }
}

/**
 * Android may end the app while the camera lies over it. The next start hears then what the camera gave: a picture, or null.
 */
export function hearLatePhoto(heard: (photo: string | null) => void): void {
  attempt('promise to tell of a late photo', () =>
    App.addListener('appRestoredResult', ({ data, pluginId }) => {
      // The phone's settings may have lain over it as well.
      if (pluginId === 'Camera') heard(data?.dataUrl ?? null);
    }),
  );
}

/** A browser on a phone opens the camera, any other one lets the driver choose a file. */
function photoFromFile(): Promise<string | null> {
  return new Promise((resolve, reject) => {
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = 'image/*';
    input.capture = 'environment';
    input.addEventListener('cancel', () => resolve(null));
    input.addEventListener('change', () => {
      const file = input.files?.[0];
      if (file) asJpeg(file).then(resolve, reject);
      else resolve(null);
    });
    input.click();
  });
}

async function asJpeg(file: Blob): Promise<string> {
  const picture = await createImageBitmap(file);
  const scale = Math.min(1, longestSide / Math.max(picture.width, picture.height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.round(picture.width * scale);
  canvas.height = Math.round(picture.height * scale);
  const context = canvas.getContext('2d');
  if (!context) throw new Error('The web view cannot draw the picture.');
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/jpeg', quality / 100);
}
