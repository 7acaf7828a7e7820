/**
 * English reasons for a refused image upload; the 5 MB limit and format list are literal text, so
 * changed limits need edits here.
 */
export default {
  quota: 'You have reached your upload limit. Try again later.',
  unauthorized: 'Sign in to upload images',
  tooLarge: 'The image is too large. Choose one of up to 5 MB.',
  unsupportedType: 'Choose a JPEG, PNG, GIF or WebP image',
  rateLimited: 'Too many uploads in a short time. Try again in a moment.',
}
