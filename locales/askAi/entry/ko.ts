/**
 * Korean notices on a prepared question; `draftKept` explains that existing text stopped the
 * sending.
 */
export default {
  afterAnswer: '답변이 끝나면 이 질문이 입력란에 들어갑니다',
  appended: '작성 중인 내용 뒤에 추가했습니다',
  attachments: '이전에 추가한 이미지가 남아 있습니다',
  duringReplay: '리플레이 중에는 사용할 수 없습니다',
  draftKept: '작성 중인 내용이 있어 이 질문을 보내지 않았습니다',
}
