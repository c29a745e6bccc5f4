/** The kind of picture that a file name or address tells; the camera's own when it tells none that can be sent. */
export const imageExtension = (name: string): string =>
  /\.(png|jpe?g|webp)$/i.exec(name)?.[1]?.toLowerCase() ?? 'jpg';

export const imageMediaType = (extension: string): string =>
  `image/${extension === 'png' || extension === 'webp' ? extension : 'jpeg'}`;
