import { readChoice, readText, type Body } from '#local-services/http/readRequest.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Language, Texts } from '#local-services/operations/api/languages.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import type { AgentCapabilities, AgentModel, AgentPreferences } from '#packages/core/agent/AgentCapabilities.ts'
import type { TurnMode } from '#packages/core/agent/TurnRequest.ts'
import { BUILT_IN_MODEL_ID } from '#packages/core/agent/contract.ts'
import { MAX_IMAGE_BYTES, UPLOAD_IMAGE_TYPES } from '#packages/core/wire/operationsRoutes.ts'
import { allowedModes, MAX_IMAGES } from '#local-services/operations/agent/readTurnRequest.ts'
import type { ModelServer } from './server/ModelServer.ts'
import type { ModelSettings } from './server/ModelSettings.ts'

const [KIND, KEY] = ['agentPreferences', 'all']

const NO_IMAGE_MODEL: Texts = {
  'zh-CN': '这里没有能读取图片的模型',
  'zh-TW': '這裡沒有能讀取圖片的模型',
  en: 'No model here reads images',
  ja: '画像を読み取れるモデルがありません',
  ko: '이미지를 읽을 수 있는 모델이 없습니다',
}

/** Who can answer here, and whom each user has chosen: the models of the settings, and always the built-in rules. */
export class AgentModels {
  private readonly names: readonly string[]
  private server: ModelServer | undefined

  constructor(private readonly settings: ModelSettings | undefined) {
    this.names = settings?.names ?? []
  }

  describe(docs: Documents): Pick<AgentCapabilities, 'models' | 'selectedModelId' | 'thinking'> {
    const named = this.names.map((name): AgentModel => {
      return { id: name, displayName: name, tier: 'own', vision: this.settings!.imageNames.includes(name) }
    })
    const builtIn = { id: BUILT_IN_MODEL_ID, displayName: 'Built-in rules (no AI)', tier: 'builtIn', vision: false }
    return {
      models: [...named, builtIn],
      selectedModelId: this.chosenBy(docs),
      // Without a setting for it, each model does as it likes, and nobody here knows what that is.
      ...(this.settings && { thinking: { toggle: this.settings.canThink } }),
    }
  }

  /** What can be asked here. */
  get modes(): TurnMode[] {
    return allowedModes({ hasModel: this.names.length > 0 })
  }

  readPreferences(docs: Documents): AgentPreferences {
    const { thinking = 'off' } = docs.get<AgentPreferences>(KIND, KEY)?.body ?? {}
    return { modelId: this.chosenBy(docs), thinking }
  }

  savePreferences(docs: Documents, body: Body): AgentPreferences {
    const modelId = readText('modelId', body['modelId'])
    const thinking = readChoice('thinking', body['thinking'], ['on', 'off'])
    if (!this.has(modelId)) throw new Failure('model_unavailable')
    docs.put<AgentPreferences>(KIND, KEY, { modelId, thinking })
    return { modelId, thinking }
  }

  /** Whom a request is for: the model that it names, else the one that its user has chosen. */
  choose(docs: Documents, wanted: string | undefined): string {
    if (wanted !== undefined && !this.has(wanted)) throw new Failure('CHART_AGENT_MODEL_UNAVAILABLE')
    return wanted ?? this.chosenBy(docs)
  }

  /** Whether a model writes speech down. */
  get hearsSpeech(): boolean {
    return this.settings?.voiceName !== undefined
  }

  /** Its code loads when somebody first asks. */
  async openServer(): Promise<ModelServer> {
    if (!this.settings) throw new Failure('CHART_AGENT_MODEL_UNAVAILABLE')
    const { ModelServer: Server } = await import('./server/ModelServer.ts')
    return (this.server ??= new Server(this.settings))
  }

  readsImages(modelId: string): boolean {
    return this.settings?.imageNames.includes(modelId) ?? false
  }

  /** Pictures are refused with a reason that the user reads. */
  describeImageInput(language: Language): NonNullable<AgentCapabilities['imageInput']> {
    const enabled = (this.settings?.imageNames.length ?? 0) > 0
    const limits = { maxImages: MAX_IMAGES, maxImageBytes: MAX_IMAGE_BYTES, mimeTypes: [...UPLOAD_IMAGE_TYPES] }
    return { enabled, ...(!enabled && { reason: NO_IMAGE_MODEL[language] }), ...limits }
  }

  /** A model that has left the settings was chosen in vain. */
  private chosenBy(docs: Documents): string {
    const chosen = docs.get<AgentPreferences>(KIND, KEY)?.body.modelId
    return chosen !== undefined && this.has(chosen) ? chosen : (this.names[0] ?? BUILT_IN_MODEL_ID)
  }

  private has(modelId: string): boolean {
    return modelId === BUILT_IN_MODEL_ID || this.names.includes(modelId)
  }
}
