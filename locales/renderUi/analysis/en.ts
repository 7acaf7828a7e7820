export default {
  moreSignals: '+{count} more signals',
  moreSignals_one: '+{count} more signal',
}
