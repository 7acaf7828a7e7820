/**
 * English reasons for refusing or failing an image. The limits arrive as {max} and {mb};
 * notPrivate is worded to fit after uploadFailedWith as its {reason}.
 */
export default {
  modelUnsupported: 'The chosen model cannot read images',
  tooMany: 'A question can have up to {max} images',
  badType: 'Choose a JPEG, PNG, GIF or WebP image',
  badSize: 'The image is empty or larger than {mb} MB',
  uploadFailed: 'The image was not uploaded. Remove it and add it again.',
  uploadFailedWith: 'The image was not uploaded: {reason}',
  notPrivate: 'It would not have been private',
}
