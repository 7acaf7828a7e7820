/**
 * Korean texts asking consent to send data to a language model; `later` puts the decision off.
 */
export default {
  title: '에이전트가 질문을 보내도 될까요?',
  body: '다른 컴퓨터의 언어 모델이 답변을 작성합니다. 질문과 대상 차트, 답변을 위해 읽은 데이터가 전송됩니다.',
  version: '버전 {version}',
  document: {
    AI_DATA_PROCESSING: '언어 모델의 데이터 처리',
  },
  later: '나중에',
  accept: '동의',
  failed: '동의를 저장하지 못했습니다. 잠시 후 다시 시도하세요.',
}
