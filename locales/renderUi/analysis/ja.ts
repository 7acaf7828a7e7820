export default {
  moreSignals: 'ほか{count}件のシグナル',
}
