/**
 * Japanese figure labels that set a usual length against a longer one.
 */
export default {
  usual: '普段の長さ',
  twice: '二倍を超える',
}
