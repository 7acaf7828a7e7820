/**
 * Words short Korean notices for copying, watchlist duplicates and forks. 종목은 after {name} keeps
 * the particle right for any name.
 */
export default {
  flowFailed: '작업에 실패했습니다',
  copied: '복사했습니다',
  copiedWithLabel: '{label} 복사 완료',
  copyFailed: '복사하지 못했습니다',
  copyFailedWithReason: '복사하지 못했습니다: {reason}',
  watchlistDuplicate: '{name} 종목은 이미 관심종목에 있습니다',
  forkSuccessTitle: '스크립트를 복제했습니다',
  forkSuccessDesc: '내 스크립트에 사본을 저장했습니다.',
  forkEmpty: '복제할 코드가 없습니다',
  forkFailed: '복제하지 못했습니다',
}
