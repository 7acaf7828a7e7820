/**
 * Traditional Chinese fragments describing alert changes; {from} precedes {to} across the arrow.
 */
export default {
  divergenceJoiner: '、',
  moreItems: '另有 {count} 則',
  renameTo: '改為「{name}」',
  frequencyChange: '{from} → {to}',
  restoreTo: '版本 {version}，{time}',
}
