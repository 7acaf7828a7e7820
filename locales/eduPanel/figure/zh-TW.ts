/**
 * Traditional Chinese figure labels that set a usual length against a longer one.
 */
export default {
  usual: '平時的長度',
  twice: '超過兩倍',
}
