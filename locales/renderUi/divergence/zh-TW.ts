/**
 * Gives short Traditional Chinese divergence tags; the leading dot in forming separates it.
 */
export default {
  triple: '三重',
  hidden: '隱藏',
  forming: '·形成中',
  subTop: '頂',
  subBottom: '底',
}
