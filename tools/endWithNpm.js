// npm runs a script through a shell. Told to end, it ends that shell only, and a server would live on with its ports.
const CHECK_INTERVAL_MS = 500

const shell = process.ppid

const check = setInterval(() => {
  if (process.ppid === shell) return
  // Once is enough, and the desktop program may stay when its user wants to keep unsaved work.
  clearInterval(check)
  process.kill(process.pid, 'SIGTERM')
}, CHECK_INTERVAL_MS).unref()
