/**
 * English fragments describing alert changes; the spaces around " or " are part of the joiner.
 */
export default {
  divergenceJoiner: ' or ',
  moreItems: 'and {count} more',
  renameTo: 'becomes "{name}"',
  frequencyChange: '{from} → {to}',
  restoreTo: 'version {version}, {time}',
}
