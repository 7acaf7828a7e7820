import { randomInt } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type Server } from 'node:net'

/**
 * Systems give connections and servers that ask for any port one from 32768 up, so none of these can be taken by chance
 * while a test has stopped its services.
 */
const FIRST_PORT = 20_000
const END_PORT = 32_768
/** One port for each of the two services, and before them the one that stands for the reservation. */
const BLOCK_SIZE = 3

export interface ReservedPorts {
  pagePort: number
  dataPort: number
  release(): void
}

/**
 * Two free ports for services that stop and start again at the same address. They stay reserved among all test
 * processes of this machine until the release, or until the calling process ends.
 */
export async function reservePorts(): Promise<ReservedPorts> {
  while (true) {
    const blockPort = FIRST_PORT + BLOCK_SIZE * randomInt(Math.floor((END_PORT - FIRST_PORT) / BLOCK_SIZE))
    const [pagePort, dataPort] = [blockPort + 1, blockPort + 2]
    const reservation = await listenOn(blockPort)
    if (!reservation) continue
    if ((await isFree(pagePort)) && (await isFree(dataPort))) {
      return { pagePort, dataPort, release: () => reservation.close() }
    }
    reservation.close()
  }
}

/** A program that knows nothing of reservations may use a port of the range. */
async function isFree(port: number): Promise<boolean> {
  const server = await listenOn(port)
  if (server) await once(server.close(), 'close')
  return !!server
}

async function listenOn(port: number): Promise<Server | undefined> {
  const server = createServer((socket) => socket.destroy()).unref()
  try {
    await once(server.listen(port, '127.0.0.1'), 'listening')
    return server
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error
  }
}
