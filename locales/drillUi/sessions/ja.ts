export default {
  attemptNo: 'アリーナ{no}回目',
  attemptVoid: '対象外',
}
