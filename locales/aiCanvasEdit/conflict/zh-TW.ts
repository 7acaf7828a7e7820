/**
 * Traditional Chinese canvas conflict text; 那邊 is the other version, 這裡 this one.
 */
export default {
  title: '畫布在別處改過了',
  name: '名稱不同：{name}',
  changed: '內容不同：{name}',
  added: '只在那邊有：{name}',
  removed: '只在這裡有：{name}',
  useTheirs: '用那邊的版本',
  useMine: '保留這裡的版本',
}
