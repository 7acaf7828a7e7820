export default {
  moduleLoading: 'Loading the agent…',
}
