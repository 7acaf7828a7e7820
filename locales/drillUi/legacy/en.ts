export default {
  title: 'On this device',
  count: '{n}',
  note: 'Rounds without an account. The newest {max} are kept.',
}
