export default {
  crossData: '다른 종목: {total}개 중 {loaded}개 불러옴{tfHint}.{failed}{truncated}',
  crossDataTfHint: '({tfHint})',
  crossDataFailed: ' 데이터 없음: {failed}.',
  crossDataTruncated: ' 이력이 잘림: {truncated}.',
  crossPrefetchSkipped: '다른 종목을 불러오지 않았습니다: {msg}',
}
