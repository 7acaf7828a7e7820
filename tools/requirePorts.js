// Ends a start whose ports are taken before it builds: the services that have them may be serving this very folder.
import { once } from 'node:events'
import { createServer } from 'node:net'
import { DEFAULT_PORTS } from './ports.js'

for (const { name, standard, otherPorts } of [
  {
    name: 'KESTRUNE_PAGE_PORT',
    standard: DEFAULT_PORTS.page,
    otherPorts: 'Or choose another port with KESTRUNE_PAGE_PORT.',
  },
  {
    name: 'KESTRUNE_DATA_PORT',
    standard: DEFAULT_PORTS.data,
    otherPorts: 'Another port, chosen with KESTRUNE_DATA_PORT, serves the desktop window only.',
  },
]) {
  const port = Number(process.env[name] || standard)
  // The services tell what is wrong with a port that is none.
  if (!(port > 0 && port < 65_536)) continue
  const server = createServer()
  try {
    await once(server.listen(port, '127.0.0.1'), 'listening')
  } catch (error) {
    const { code } = /** @type {NodeJS.ErrnoException} */ (error)
    const reason = code === 'EADDRINUSE' ? 'is taken. End the program that uses it.' : `can't be opened (${code}).`
    console.error(`Port ${port} ${reason} ${otherPorts}`)
    process.exit(1)
  }
  server.close()
}
