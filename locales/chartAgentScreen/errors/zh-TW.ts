export default {
  invalidSpec: '無法讀取選股條件',
}
