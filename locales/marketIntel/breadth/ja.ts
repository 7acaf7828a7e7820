/**
 * Japanese breadth wording; counts follow the word directly, as in 上昇12.
 */
export default {
  rise: '上昇{count}',
  flat: '変わらず{count}',
  fall: '下落{count}',
  trackAria: '上昇{up}%、下落{down}%',
  rowsAria: '騰落率ごとの銘柄数',
}
