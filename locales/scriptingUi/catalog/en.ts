/**
 * Builds the English title and origin note of a copied script from {title}.
 */
export default {
  forkCopy: '{title} (copy)',
  forkFromBuiltin: 'Based on the template "{title}"',
}
