export default {
  envUnavailable: "Scripts can't run here. Reload the page and try again.",
  cancelled: 'The run was canceled.',
  isolatedFailed: "The script couldn't be run: {msg}",
}
