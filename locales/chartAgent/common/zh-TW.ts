export default {
  beijingTime: '北京時間',
  localTime: '當地時間',
  undo: '復原',
}
