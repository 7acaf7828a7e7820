export default {
  divergenceJoiner: ' 또는 ',
  moreItems: '외 {count}개',
  renameTo: "'{name}'(으)로 변경",
  frequencyChange: '{from} → {to}',
  restoreTo: '버전 {version}, {time}',
}
