import type { Context, Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import { parseBody, type Body, type Query } from '#local-services/http/readRequest.ts'
import { authenticate } from '#local-services/operations/accounts/credentials.ts'
import type { Session } from '#local-services/operations/accounts/Sessions.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import type { OperationsErrorCode } from '#packages/core/accounts/errorCodes.ts'
import { SerialQueue } from '#packages/core/lifetime/SerialQueue.ts'
import { Failure } from './failures.ts'

const MIB = 2 ** 20

type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'

interface RouteOptions {
  /** 1 MiB unless given. */
  maxBodyBytes?: number
  /** Parsing more values than the usual limit holds up everybody. Large uploads use `StoredTexts` instead. */
  maxBodyValues?: number
  /** The handler reads the body from the context itself, as for a form. */
  readsBody?: boolean
  /** Stores the rest of something that was accepted before, also when the account's budget is used up. */
  isAlwaysStored?: boolean
}

export interface Call {
  /** The JSON body, whose fields are still to be checked. It is empty when the request has none. */
  body: Body
  query: Query
  /** The decoded `:name` parts of the path. */
  params: Record<string, string>
  context: Context
}

export interface SignedInCall extends Call {
  session: Session
  /** The signed-in user's own documents. */
  docs: Documents
}

/**
 * How a family adds its routes. A handler returns the `data` of the success envelope, or a `Response` of its own, and
 * refuses by throwing a `Failure` or by letting a reader of `readRequest.ts` throw.
 */
export class Api {
  /** By route and account. */
  private readonly largeUploads = new Map<string, SerialQueue>()

  constructor(
    private readonly app: Hono,
    private readonly operations: Operations,
  ) {}

  /** A route for everybody. Its handler may wait, and puts its writes into one `database.transaction` itself. */
  open(method: Method, path: string, handle: (call: Call) => unknown, options: RouteOptions = {}): void {
    this.add(method, path, options, async (context) => handle(await readCall(context, options)))
  }

  /** A route for a signed-in user. Its handler is one transaction: it cannot wait, and a throw undoes its writes. */
  signedIn(method: Method, path: string, handle: (call: SignedInCall) => unknown, options?: RouteOptions): void {
    this.signedInWithWait(method, path, (call) => () => handle(call), options)
  }

  /** Like `signedIn`, for a handler that must wait first, as for a hash or a file. It returns its transaction. */
  signedInWithWait(
    method: Method,
    path: string,
    prepare: (call: SignedInCall) => (() => unknown) | Promise<() => unknown>,
    options: RouteOptions = {},
  ): void {
    const { database, sessions, documentsOf } = this.operations
    const answer = async (context: Context, session: Session) => {
      const call = await readCall(context, options)
      const docs = documentsOf(session.userId)
      const commit = await prepare({ ...call, session, docs })
      // A read needs no transaction, since nothing else runs meanwhile.
      if (method === 'GET') return commit()
      // The session may have ended while the body arrived or the handler waited.
      sessions.requireLive(session.id)
      // A deletion may leave a mark that takes more room than it makes.
      const isAlwaysStored = method === 'DELETE' || options.isAlwaysStored
      return database.transaction(isAlwaysStored ? commit : () => docs.withinBudget(commit))
    }
    this.add(method, path, options, (context) => {
      const session = authenticate(context, sessions)
      if (!options.maxBodyBytes) return answer(context, session)
      return this.uploadsOf(`${path} ${session.userId}`).run(() => answer(context, session))
    })
  }

  /** Refuses a signed-in user's every call below a path, without reading its body. */
  refuseBelow(path: string, code: OperationsErrorCode): void {
    this.app.all(`${path}/:rest{.+}`, (context) => {
      authenticate(context, this.operations.sessions)
      throw new Failure(code)
    })
  }

  /** An account's large uploads are read one at a time, because their values take much more memory than their bytes. */
  private uploadsOf(routeAndAccount: string): SerialQueue {
    const queue = this.largeUploads.get(routeAndAccount) ?? new SerialQueue()
    this.largeUploads.set(routeAndAccount, queue)
    return queue
  }

  private add(method: Method, path: string, options: RouteOptions, run: (context: Context) => Promise<unknown>): void {
    const { maxBodyBytes: maxSize = MIB } = options
    if (method !== 'GET') {
      const onError = (context: Context) => tooLarge(maxSize).toResponse(context)
      this.app.on(method, path, bodyLimit({ maxSize, onError }))
    }
    this.app.on(method, path, async (context) => {
      const data = await run(context)
      if (data instanceof Response) return data
      return context.json({ success: true, data }, 200, { 'Cache-Control': 'no-store' })
    })
  }
}

export function tooLarge(limitBytes: number): Failure {
  return new Failure('PAYLOAD_TOO_LARGE', { details: { limitMiB: Number((limitBytes / MIB).toFixed(2)) } })
}

async function readCall(context: Context, { readsBody, maxBodyValues }: RouteOptions): Promise<Call> {
  const { req } = context
  const text = readsBody || req.method === 'GET' || req.method === 'HEAD' ? '' : await req.text()
  const body = text ? await parseBody(context, text, maxBodyValues) : {}
  return { body, query: req.query(), params: req.param(), context }
}
