export default {
  unsavable: '답변의 이 부분은 저장할 수 없습니다',
  inProgress: '답변을 아직 작성 중입니다. 완료된 후 저장하세요.',
  notFound: '답변이 더 이상 없습니다',
  disabled: '현재 답변을 캔버스로 저장할 수 없습니다',
  failed: '답변을 캔버스로 저장하지 못했습니다. 잠시 후 다시 시도하세요.',
}
