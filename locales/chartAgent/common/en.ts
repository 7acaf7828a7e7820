export default {
  beijingTime: 'Beijing time',
  localTime: 'local time',
  undo: 'Undo',
}
