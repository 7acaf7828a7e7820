/**
 * Korean text for saving an answer as a canvas; the space in listSep is part of the separator.
 */
export default {
  button: '캔버스로 저장',
  pending: '이 답변을 블록으로 바꾸는 중…',
  unsavable: '이 답변은 캔버스로 저장할 수 없습니다',
  inProgress: '답변이 끝난 뒤 저장하세요',
  notFound: '그 답변을 찾지 못했습니다',
  disabled: '복기 캔버스는 아직 열리지 않았습니다',
  failed: '저장하지 못했습니다. 잠시 후 다시 시도하세요',
  mobile: '컴퓨터에서 저장하세요',
  listSep: ', ',
}
