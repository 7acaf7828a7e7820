/**
 * Japanese notice that an analysis needs results on the chart before questions.
 */
export default {
  resultsUnavailable: '質問の対象となる分析は、このチャートにまだ結果がありません。先にチャートで表示してください。',
}
