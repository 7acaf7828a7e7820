// Ends a start whose ports are taken before it builds: the services that have them may be serving this very folder.
import { once } from 'node:events'
import { createServer } from 'node:net'
import { DEFAULT_PORTS } from './ports.js'

for (const { name, standard } of [
  { name: 'KESTRUNE_PAGE_PORT', standard: DEFAULT_PORTS.page },
  { name: 'KESTRUNE_DATA_PORT', standard: DEFAULT_PORTS.data },
]) {
  const port = Number(process.env[name] || standard)
  // The services tell what is wrong with a port that is none.
  if (!(port > 0 && port < 65_536)) continue
  const server = createServer()
  try {
    await once(server.listen(port, '127.0.0.1'), 'listening')
  } catch {
    console.error(`Port ${port} is taken. End the program that uses it, or choose another port with ${name}.`)
    process.exit(1)
  }
  server.close()
}
