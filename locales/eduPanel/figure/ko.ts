/**
 * Korean figure labels that set a usual length against a longer one.
 */
export default {
  usual: '평소 길이',
  twice: '두 배 이상',
}
