/**
 * Japanese fragments describing alert changes; the joiner ・ needs no spaces around it.
 */
export default {
  divergenceJoiner: '・',
  moreItems: 'ほか{count}件',
  renameTo: '「{name}」に変更',
  frequencyChange: '{from} → {to}',
  restoreTo: 'バージョン{version}、{time}',
}
