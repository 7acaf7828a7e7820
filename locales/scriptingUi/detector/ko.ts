/**
 * Korean notice that Pine is the one supported script language.
 */
export default {
  pineOnly: '스크립트 언어는 Pine만 지원합니다.',
}
