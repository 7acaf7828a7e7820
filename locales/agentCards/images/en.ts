/**
 * English label for choosing images to add, worded for several at once.
 */
export default {
  pick: 'Add images',
}
