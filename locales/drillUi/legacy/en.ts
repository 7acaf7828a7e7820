export default {
  title: 'On this device',
  count: '{n}',
  note: 'Rounds that only this device has. It keeps the newest {max}.',
}
