/**
 * Korean texts showing what a request rests on; double quotes delimit the string containing
 * '{quote}'.
 */
export default {
  expired: '확인 시간이 지났습니다. 다시 질문하세요.',
  quote: "입력한 내용 '{quote}'",
  basis: {
    followUp: '제안된 질문에서',
  },
}
