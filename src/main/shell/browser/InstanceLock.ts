import { createHash } from 'node:crypto'
import { chmodSync, rmSync } from 'node:fs'
import { createConnection, createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { setTimeout as wait } from 'node:timers/promises'
import Database from 'libsql'
import { parseJson } from '#packages/core/records/parseJson.ts'

/** Longer paths don't fit a socket's address. */
const MAX_SOCKET_PATH = 100
/** The first instance holds the lock a moment before it listens. */
const CONNECT_TIMEOUT_MS = 10_000
const CONNECT_POLL_MS = 50
/** A command line is a few hundred characters long. Anybody's longer text is cut off. */
const MAX_MESSAGE_LENGTH = 64 * 1024
const RECEIVED = 'received'

/**
 * One process for each data folder. The system's own lock on a file decides who is first, because it ends with its
 * process, however that ends. A socket beside it carries the command lines of later processes to the first one.
 */
export class InstanceLock {
  /** While this process ends, later ones get no answer. They wait for the lock, or for an end that is called off. */
  isLeaving = false
  #server?: Server
  #file?: Database.Database

  constructor(private readonly folder: string) {}

  /** Resolves with false when another process is first, and has got `argv`. */
  async take(argv: string[], hear: (argv: string[]) => void): Promise<boolean> {
    const deadline = Date.now() + CONNECT_TIMEOUT_MS
    const path = socketPath(this.folder)
    while (Date.now() < deadline) {
      if (this.#lockFile()) {
        this.#server = await listen(path, (socket) => (this.isLeaving ? socket.destroy() : receive(socket, hear)))
        return true
      }
      if (await tell(path, argv)) return false
      await wait(CONNECT_POLL_MS)
    }
    return false
  }

  release(): void {
    this.#server?.close()
    this.#file?.close()
  }

  #lockFile(): boolean {
    const file = new Database(join(this.folder, 'instance.lock'))
    try {
      file.exec('BEGIN EXCLUSIVE')
      this.#file = file
      return true
    } catch {
      file.close()
      return false
    }
  }
}

function socketPath(folder: string): string {
  const name = `kestrune-${createHash('sha256').update(folder).digest('hex').slice(0, 16)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  const path = join(folder, 'instance.sock')
  return path.length <= MAX_SOCKET_PATH ? path : join(process.env['XDG_RUNTIME_DIR'] || tmpdir(), `${name}.sock`)
}

async function listen(path: string, answer: (socket: Socket) => void): Promise<Server> {
  // A killed instance leaves its socket. Nobody else can be listening there while this process holds the lock.
  if (process.platform !== 'win32') rmSync(path, { force: true })
  const server = createServer({ allowHalfOpen: true }, answer)
  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(path, resolve))
  // Only this user may talk to the program.
  if (process.platform !== 'win32') chmodSync(path, 0o700)
  return server.unref()
}

/** Reads what a later instance says, up to a line break or its end, and answers so that it can end. */
function receive(socket: Socket, hear: (argv: string[]) => void) {
  let text = ''
  let isAnswered = false
  const answer = () => {
    if (isAnswered) return
    isAnswered = true
    const argv = parseJson(text)
    if (!Array.isArray(argv)) return socket.destroy()
    socket.end(RECEIVED)
    hear(argv.filter((argument) => typeof argument === 'string'))
  }
  socket.setEncoding('utf8')
  socket.on('error', () => {})
  socket.on('data', (chunk: string) => {
    text += chunk
    if (text.length > MAX_MESSAGE_LENGTH) socket.destroy()
    else if (text.endsWith('\n')) answer()
  })
  socket.on('end', answer)
}

async function tell(path: string, argv: string[]): Promise<boolean> {
  const socket = createConnection({ path, allowHalfOpen: true })
  try {
    socket.write(`${JSON.stringify(argv)}\n`)
    // Elsewhere the first instance may be of an earlier build, which answers only at the end. A pipe on Windows has no end
    // of one direction: it would close before the answer.
    if (process.platform !== 'win32') socket.end()
    return (await text(socket)) === RECEIVED
  } catch {
    return false
  } finally {
    socket.destroy()
  }
}
