/**
 * Japanese notices on which stocks a question covers; nameSeparator needs no space after it.
 */
export default {
  historical: '過去の振り返り',
  nameSeparator: '、',
  noneResolved: 'エージェントがこれらの銘柄を特定できません',
  truncated: '質問は先頭の{count}銘柄が対象です',
  skipped: '質問に含まれない銘柄：{names}',
}
