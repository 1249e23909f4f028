/** Makes a JPEG of the photo that was chosen, small enough to send. */
import { VorbelsError } from '../../vorbels/client/vorbelsError.ts';

export const PHOTO_TYPES = ['image/jpeg', 'image/png', 'image/gif', 'image/webp'];

const PHOTO_LONGEST_SIDE_PIXELS = 512;
const PHOTO_MOST_BYTES = 524_288;
const PHOTO_JPEG_QUALITIES = [0.85, 0.7, 0.5];

class PhotoUnreadable extends VorbelsError {
  override readonly name = 'PhotoUnreadable';

  constructor() {
    super(null, 'That file could not be read as a photo. Choose a JPEG, PNG, GIF or WebP.');
  }
}

/** Gives the JPEG in base64. */
export async function photoAsJpeg(file: Blob): Promise<string> {
  const canvas = draw(await decode(file));
  for (const quality of PHOTO_JPEG_QUALITIES) {
    const jpeg = await new Promise<Blob | null>((take) =>
      canvas.toBlob(take, 'image/jpeg', quality),
    );
    if (jpeg === null) break;
    if (jpeg.size <= PHOTO_MOST_BYTES) return base64Of(jpeg);
  }
  throw new PhotoUnreadable();
}

/** createImageBitmap turns the photo upright, as its file says. */
async function decode(file: Blob): Promise<ImageBitmap> {
  try {
    return await createImageBitmap(file);
  } catch {
    throw new PhotoUnreadable();
  }
}

function draw(photo: ImageBitmap): HTMLCanvasElement {
  const scale = Math.min(1, PHOTO_LONGEST_SIDE_PIXELS / Math.max(photo.width, photo.height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(photo.width * scale));
  canvas.height = Math.max(1, Math.round(photo.height * scale));
  const context = canvas.getContext('2d');
  if (context === null) throw new PhotoUnreadable();
  // Transparent parts are filled with white, as a JPEG would show them black.
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.imageSmoothingQuality = 'high';
  context.drawImage(photo, 0, 0, canvas.width, canvas.height);
  photo.close();
  return canvas;
}

async function base64Of(blob: Blob): Promise<string> {
  const bytes = new Uint8Array(await blob.arrayBuffer());
  return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
}
