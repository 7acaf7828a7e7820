/**
 * English texts around a group's QR code; imageAlt describes the picture to screen readers.
 */
export default {
  title: 'Join the community',
  subtitle: 'Talk with other users about the product.',
  imageAlt: 'QR code of the chat group',
  cardLabel: 'Official group',
  cardHint: 'Scan to join',
}
