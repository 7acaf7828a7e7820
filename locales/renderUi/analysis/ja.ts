/**
 * Counts extra or collapsed signals in Japanese, using 件 for any number.
 */
export default {
  moreSignals: 'ほか{count}件のシグナル',
  moreMarkers: 'ほか{count}件',
  foldedSignals: '{count}件のシグナルを折りたたみ',
}
