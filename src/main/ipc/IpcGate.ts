import { isChannelAllowedForRole, type IpcChannel } from '#packages/core/desktop/channels.ts'
import type { IpcErrorReply } from '#packages/core/desktop/HostBridge.ts'
import type { WindowIpcRole } from '#packages/core/desktop/windowArgs.ts'
import { createMainLogger } from '#src/main/logger.ts'
import type { Sender, Shell } from '#src/main/shell/Shell.ts'

export type Refusal = 'Untrusted IPC sender' | 'Insufficient IPC capability'

/** A request's answer to a sender that may not ask. */
type AnswerRefused = (refusal: Refusal) => unknown

const log = createMainLogger('IpcCapabilities')

/**
 * The one door for the pages' messages. Handlers are registered here and not at the shell, so that none can forget to
 * check the sender: it must be one of the program's own pages, in a window whose role may use the channel.
 */
export class IpcGate {
  private readonly roles = new Map<number, WindowIpcRole>()

  constructor(
    private readonly shell: Shell,
    private readonly isTrustedRendererUrl: (url: string) => boolean,
  ) {}

  /** Call it before the window loads its page. */
  registerWindowIpcRole(pageId: number, role: WindowIpcRole): void {
    this.roles.set(pageId, role)
  }

  unregisterWindowIpcRole(pageId: number): void {
    this.roles.delete(pageId)
  }

  getRegisteredWindowIpcRole(pageId: number): WindowIpcRole | undefined {
    return this.roles.get(pageId)
  }

  /** Answers requests. What `reply` throws reaches the page as a failed request, and a refusal never does. */
  handle(
    channel: IpcChannel,
    answerRefused: AnswerRefused,
    reply: (from: Sender, ...values: unknown[]) => unknown,
  ): void {
    this.shell.handle(channel, (from, ...values) => {
      const refusal = this.refusalOf(from, channel)
      return refusal ? answerRefused(refusal) : reply(from, ...values)
    })
  }

  /** Hears one-way messages. Those that are refused are dropped. */
  onMessage(channel: IpcChannel, listener: (from: Sender, ...values: unknown[]) => void): void {
    this.shell.onMessage(channel, (from, ...values) => {
      if (!this.refusalOf(from, channel)) listener(from, ...values)
    })
  }

  private refusalOf(from: Sender, channel: IpcChannel): Refusal | undefined {
    if (!this.isTrustedIpcSender(from)) {
      log.warn(`[IPC] ${channel} rejected from untrusted sender`)
      return 'Untrusted IPC sender'
    }
    return this.assertIpcCapability(from, channel) ? undefined : 'Insufficient IPC capability'
  }

  /** A page may show a frame of another origin, or have gone elsewhere since it was opened. */
  private isTrustedIpcSender({ frameUrl, pageUrl }: Sender): boolean {
    return this.isTrustedRendererUrl(frameUrl ?? pageUrl)
  }

  private assertIpcCapability({ pageId }: Sender, channel: IpcChannel): boolean {
    const role = this.roles.get(pageId)
    if (!role) log.warn(`[IPC] capability denied: unregistered sender channel=${channel}`)
    else if (isChannelAllowedForRole(role, channel)) return true
    else log.warn(`[IPC] capability denied: channel=${channel} role=${role}`)
    return false
  }
}

export function asErrorReply(refusal: Refusal): IpcErrorReply {
  return { error: refusal }
}
