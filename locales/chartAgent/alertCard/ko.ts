/**
 * Korean fragments describing alert changes; `renameTo` has double quotes because its text
 * contains single ones.
 */
export default {
  divergenceJoiner: ' 또는 ',
  moreItems: '외 {count}개',
  renameTo: "새 이름 '{name}'",
  frequencyChange: '{from} → {to}',
  restoreTo: '버전 {version}, {time}',
}
