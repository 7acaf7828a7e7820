// npm runs a script through a shell. Told to end, it ends that shell only, and a server would live on with its ports.
const CHECK_INTERVAL_MS = 500

const shell = process.ppid

setInterval(() => {
  if (process.ppid !== shell) process.kill(process.pid, 'SIGTERM')
}, CHECK_INTERVAL_MS).unref()
