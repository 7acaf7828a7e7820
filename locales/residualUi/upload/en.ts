/**
 * English upload errors; the two address messages cover uploads that succeeded yet returned no
 * URL.
 */
export default {
  failedStatus: 'The upload failed ({status})',
  noImageUrl: 'The image was uploaded, but the server did not return its address',
  noAvatarUrl: 'The picture was uploaded, but the server did not return its address',
}
