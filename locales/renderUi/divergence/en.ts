/**
 * Gives short English divergence tags; forming begins with its own dot separator.
 */
export default {
  triple: 'Triple',
  hidden: 'Hidden',
  forming: '·forming',
  subTop: 'Top',
  subBottom: 'Bot',
}
