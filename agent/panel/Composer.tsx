/*
 * Runs the box in which a question is put together, from typed text, mentions, images, speech and
 * context from elsewhere. The question and its additions live in the controller's store, so the
 * field shows what is stored there and each edit goes back through setQuestion. Composer works out
 * whether a question can be sent and whether the tools must wait, and hands both to the tool row.
 * Enter, the send button, the one-click tools and the search launcher all end in submitTurn, which
 * takes the question from the store. The chips show what goes along, and the status lines are
 * gathered by a plain function and only drawn here.
 */
import { ArrowUp, Mic, Square, X } from 'lucide-react'
import { useMemo, useRef, useState, type ClipboardEvent, type KeyboardEvent, type Ref, type RefObject } from 'react'
import { useStore } from 'zustand'
import { useExpiryCountdown } from '#agent/actions/cards/useExpiryCountdown.ts'
import { selectedBarsLabel } from '#agent/asking/charts/AgentRangeSelection.ts'
import type { useAgentRangeSelection } from '#agent/asking/charts/useAgentRangeSelection.ts'
import { entryDataLabel, entryOriginLabel } from '#agent/asking/data/entryTexts.ts'
import { loadStructureChoice, structureSummary } from '#agent/asking/structure/structureChoice.ts'
import { buildComposerTools } from '#agent/composer/buildComposerTools.ts'
import { ComposerToolMenu } from '#agent/composer/ComposerToolMenu.tsx'
import { MentionMarks } from '#agent/composer/mentions/MentionMarks.tsx'
import { MentionMenu } from '#agent/composer/mentions/MentionMenu.tsx'
import { useComposerMentions } from '#agent/composer/mentions/useComposerMentions.ts'
import { ImageAttachmentStrip } from '#agent/images/ImageAttachmentStrip.tsx'
import { useImageAttachments } from '#agent/images/useImageAttachments.ts'
import { putSkill } from '#agent/skills/putSkill.ts'
import { reusableQuestionsOf } from '#agent/skills/reusableQuestions.ts'
import { selectedModelOf, useAgentPreferences } from '#agent/models/agentPreferences.ts'
import { ModelPicker, ThinkingToggle } from '#agent/models/ModelPicker.tsx'
import { whyImagesAreRefused } from '#agent/sending/refuseTurnSend.ts'
import { hasFeature, refreshPolicy, useAgentPolicy } from '#agent/service/agentPolicy.ts'
import { useComposerVoice, type ComposerVoice } from '#agent/voice/useComposerVoice.ts'
import { useVoiceTapToggle } from '#agent/voice/useVoiceTapToggle.ts'
import { VoiceLevelMeter } from '#agent/voice/VoiceLevelMeter.tsx'
import { VoiceTranscriptReview } from '#agent/voice/VoiceTranscriptReview.tsx'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { tellHeight } from '#app/kit/tellHeight.ts'
import { useMergedRef } from '#app/kit/useMergedRef.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { ScreenAnswer } from '#packages/core/screen/ScreenAnswer.ts'
import type { ScreenSpec } from '#packages/core/screen/ScreenSpec.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { composerStatusLines, nextExpiryOf, type StatusLine } from './composerStatusLines.ts'
import type { TurnController } from './TurnController.ts'

/**
 * Fetched when the launcher is first opened, so the search screen costs nothing until then.
 */
const ScreenLauncher = lazyWithRetry(() => import('#agent/screener/ScreenLauncher.tsx'), 'ScreenLauncher', {
  displayKey: 'chartAgentScreen.launcher.button',
})

/** Notices leave the question and its button free. */
const tellRoom = (element: HTMLElement | null) => (element ? tellHeight(element, '--composer-height') : undefined)

interface ComposerProps {
  controller: TurnController
  /**
   * Receives the same element as the local `input` state. The panel uses it to put the focus into
   * the field.
   */
  inputRef: Ref<HTMLTextAreaElement>
  /** No question can be asked now. */
  isBlocked: boolean
  /**
   * Typed by the hook's own result, so a change there shows up here as a type error.
   */
  bars: ReturnType<typeof useAgentRangeSelection>
  /** A search of the market has been run. */
  onScreened: (answer: ScreenAnswer) => void
}

/**
 * Holds the elements and state that more than one part of the box needs, and leaves the rest to
 * the components below.
 */
export function Composer({ controller, inputRef, isBlocked, bars, onScreened }: ComposerProps) {
  const { t } = useI18n()
  const question = useStore(controller.store, (state) => state.question)
  const additions = useStore(controller.store, (state) => state.additions)
  const isPending = useStore(controller.store, (state) => state.isPending)
  // Stops sending and the tools but not typing, since the field itself is disabled by isBlocked
  // alone.
  const isLocked = useStore(controller.store, (state) => state.isUnresolvedHere)
  const policy = useAgentPolicy((state) => state.policy)
  // In state rather than a ref, because the hooks for mentions and voice need a render once the
  // element exists.
  const [input, setInput] = useState<HTMLTextAreaElement | null>(null)
  // The box is held twice. This ref serves the mention menu and the search launcher as an anchor,
  // and the state below serves the voice hooks, which need a render when the box appears.
  const boxRef = useRef<HTMLDivElement>(null)
  const [box, setBox] = useState<HTMLDivElement | null>(null)
  const mentions = useComposerMentions({
    question,
    mentions: additions.mentions,
    input,
    // This path passes the mentions along with the text, while plain typing in the field below
    // passes the text alone.
    onChange: (text, mentioned) => controller.setQuestion(text, mentioned),
  })
  // The level meter takes the tools' place while the question is spoken.
  const [screen, setScreen] = useState<ScreenSpec>({})
  // A question of spaces or line breaks counts as empty. A pending turn is left out on purpose of
  // this value, so it can be true while the next question is being typed, and whoever sends by it
  // has to look at isPending as well.
  const canSend = !isBlocked && !isLocked && question.trim() !== ''
  // Covers the pending turn that canSend leaves out, and ignores whether there is any text,
  // because tools such as the one-click analysis need none.
  const isBusy = isBlocked || isPending || isLocked
  const images = useImageAttachments(controller.images)
  // The file input is hidden, so the image tool opens it by a click on this element. Until it is
  // mounted, that click does nothing.
  const [imageChooser, setImageChooser] = useState<HTMLInputElement | null>(null)
  const voice = useComposerVoice({ controller, disabled: isBusy, input, watched: box })
  // Needs both the feature and an idle composer, so the shortcut can't start a recording that the
  // rest of the box would refuse.
  useVoiceTapToggle({ enabled: voice.featureOn && !isBusy, panel: box, input, voice })
  const onKeyDown = (event: KeyboardEvent) => {
    // The mention menu gets each key first. If this came later, an Enter meant for the open menu
    // would send the question.
    if (mentions.onKeyDown(event)) return
    // Shift+Enter is left to the browser and starts a new line. An Enter that confirms a word in
    // an input method must not send a half-written question either.
    if (event.key !== 'Enter' || event.shiftKey || isComposingKeyEvent(event)) return
    // Comes before the check below, so Enter never adds a line break, even when nothing can be
    // sent.
    event.preventDefault()
    // With a turn pending, Enter leaves the text where it is.
    if (canSend && !isPending) controller.submitTurn()
  }
  const isRecording = voice.state === 'recording'
  const onPaste = (event: ClipboardEvent) => {
    const files = [...event.clipboardData.files]
    // A table copied from a spreadsheet brings its picture along. A file copied on a Mac brings its name as a text.
    const lines = event.clipboardData
      .getData('text/plain')
      .normalize()
      .split(/[\r\n]+/)
    // Empty lines are skipped and the others compared with the file names. A file "chart.png" with
    // the text "chart.png" has no text of its own, so the picture is taken. A picture "image.png"
    // with cells such as "Price 12" has, so the text is pasted. Both sides are normalized because
    // an accented letter may be one code point in one and two in the other.
    const isTextOfItsOwn = lines.some((line) => line && !files.some(({ name }) => name.normalize() === line))
    // Returning before preventDefault leaves the paste to the browser, which inserts the text as
    // usual.
    if (files.length === 0 || isTextOfItsOwn) return
    event.preventDefault()
    images.add(files)
  }
  // The callback ref tellRoom is defined outside the component and so keeps its identity. An
  // inline function would be detached and attached again on every render.
  return (
    <div ref={tellRoom} className="agent-composer">
      <StatusLines controller={controller} bars={bars} voice={voice} />
      <div ref={useMergedRef(setBox, boxRef)} className="agent-composer__box">
        <ContextChips controller={controller} bars={bars} />
        <ImageAttachmentStrip
          compact
          attachments={additions.attachments}
          names={images.names}
          pending={images.pending}
          disabled={isBlocked}
          onRemove={(objectKey) => controller.images.remove(objectKey)}
          onRemovePending={images.removePending}
        />
        {voice.review && (
          <VoiceTranscriptReview
            review={voice.review}
            disabled={voice.disabled}
            onToggle={voice.toggleMode}
            onRerecord={voice.rerecord}
            onDismiss={voice.dismiss}
          />
        )}
        <input
          ref={setImageChooser}
          type="file"
          hidden
          multiple
          accept={policy?.imageInput?.mimeTypes.join()}
          onChange={({ target }) => {
            // The files are copied into an array before the value is cleared, since clearing it
            // empties the selection of the input.
            images.add([...(target.files ?? [])])
            // The same file can be chosen again after it was removed.
            target.value = ''
          }}
        />
        <div className="agent-composer__field">
          <MentionMarks text={question} mentions={additions.mentions} input={input} />
          <Textarea
            {...mentions.inputProps}
            ref={useMergedRef(setInput, inputRef)}
            fullWidth
            autoResize
            className="agent-composer__input"
            data-typing-shortcut="TOGGLE_AI_PANEL"
            aria-label={t('chartAgent.composer.question')}
            placeholder={t(isRecording ? 'chartAgentVoice.barHint' : 'chartAgent.composer.placeholder')}
            disabled={isBlocked}
            value={question}
            onChange={(event) => controller.setQuestion(event.target.value)}
            onKeyDown={onKeyDown}
            onPaste={onPaste}
          />
        </div>
        {mentions.menu && <MentionMenu anchorRef={boxRef} menu={mentions.menu} />}
        {isRecording ? (
          <div className="agent-composer__tools">
            <VoiceLevelMeter
              meter={voice.meter}
              maxSeconds={voice.maxSeconds}
              onCancel={voice.cancel}
              onFinish={voice.finish}
            />
          </div>
        ) : (
          <Tools
            controller={controller}
            isBlocked={isBlocked}
            isBusy={isBusy}
            canSend={canSend}
            bars={bars}
            voice={voice}
            pickImages={() => imageChooser?.click()}
            boxRef={boxRef}
            screen={screen}
            setScreen={setScreen}
            onScreened={onScreened}
          />
        )}
      </div>
    </div>
  )
}

/**
 * The row of tools below the field. It is unmounted while a recording runs, so state that must
 * outlast one has to come in as a prop.
 */
interface ToolsProps extends Pick<ComposerProps, 'controller' | 'isBlocked' | 'bars' | 'onScreened'> {
  /** A question is on its way, or can't be asked. */
  isBusy: boolean
  /**
   * Can be true while a turn is pending. The send button is not rendered then, because the stop
   * button has its place.
   */
  canSend: boolean
  voice: ComposerVoice
  pickImages: () => void
  /**
   * The search launcher is anchored to the whole box rather than to its own button.
   */
  boxRef: RefObject<HTMLElement | null>
  /** The conditions of the search that is being put together. */
  screen: ScreenSpec
  /**
   * The draft is kept by Composer, so the conditions survive closing the launcher as well as a
   * recording.
   */
  setScreen: (screen: ScreenSpec) => void
}

function Tools({ controller, isBlocked, isBusy, canSend, bars, voice, pickImages, boxRef, ...search }: ToolsProps) {
  const { t } = useI18n()
  const { screen, setScreen, onScreened } = search
  const isPending = useStore(controller.store, (state) => state.isPending)
  // Reduced to a yes or no, so adding a second image does not by itself render the tools again.
  // The model picker needs only this much.
  const hasImages = useStore(controller.store, ({ additions }) => additions.attachments.length > 0)
  const turns = useStore(controller.store, ({ conversation }) => conversation.turns)
  const { nameOf } = useInstrumentNames()
  // Worked out again only when the turns or the naming function change, not with each letter
  // typed.
  const questions = useMemo(() => reusableQuestionsOf(turns, nameOf), [turns, nameOf])
  const policy = useAgentPolicy((state) => state.policy)
  // Local on purpose: a recording unmounts the row and thereby closes the launcher, while its
  // draft lives on in Composer.
  const [isScreening, setScreening] = useState(false)
  // An undefined entry means that the policy does not offer the tool, whereas `disabled` marks one
  // that is offered but has to wait. The bar selection is one tool with two actions, which begins
  // a selection or cancels the one in progress.
  const tools = buildComposerTools({
    images: policy?.imageInput?.enabled ? { disabled: isBusy, run: pickImages } : undefined,
    selection: { selecting: bars.selecting, disabled: isBusy, run: bars.selecting ? bars.cancel : bars.begin },
    oneClick: hasFeature(policy, 'structureAnalysis')
      ? {
          disabled: isBusy,
          // Submits without naming timeframes. A choice made in the menu goes through onAnalyze
          // instead, and is submitted as the value of oneClick.
          run: () => controller.submitTurn({ oneClick: true }),
          summary: hasFeature(policy, 'structureTimeframes') ? structureSummary(loadStructureChoice()) : undefined,
          canPickTimeframes: hasFeature(policy, 'structureTimeframes'),
        }
      : undefined,
    screen: hasFeature(policy, 'stockScreen') ? { disabled: isBusy, run: () => setScreening(true) } : undefined,
    checkup: hasFeature(policy, 'memberData') ? { disabled: isBusy, run: () => {} } : undefined,
  })
  // Looked up in the finished tools, so the button in the row has the same label, icon and
  // disabled state as the entry in the menu. If the policy offers no search, nothing is found and
  // the button is left out.
  const screenTool = tools.builtinSkills.find(({ key }) => key === 'screen')
  // The search button opens and closes the launcher, while the menu entry only opens it. The model
  // picker waits for a pending turn alone, so a model can still be chosen while the agent is
  // blocked.
  return (
    <div className="agent-composer__tools">
      <ComposerToolMenu
        {...tools}
        disabled={isBlocked}
        questions={questions}
        onUseSkill={(text) => putSkill(controller, text)}
        onAnalyze={(choice) => controller.submitTurn({ oneClick: choice })}
        onCheckup={(group) => controller.submitTurn({ checkup: group ?? true })}
      />
      {screenTool && (
        <Tooltip content={screenTool.label}>
          <IconButton
            variant={isScreening ? 'subtle' : 'ghost'}
            icon={<Icon icon={screenTool.icon} />}
            aria-label={screenTool.label}
            aria-haspopup="dialog"
            aria-expanded={isScreening}
            disabled={screenTool.disabled}
            onClick={screenTool.disabled ? undefined : () => setScreening(!isScreening)}
          />
        </Tooltip>
      )}
      {isScreening && (
        <LateBoundary screen={ScreenLauncher} onEscape={() => setScreening(false)}>
          <ScreenLauncher
            anchorRef={boxRef}
            draft={screen}
            hasQuestion={canSend}
            disabled={isBusy}
            onDraftChange={setScreen}
            onResult={(answer) => {
              // A result closes the launcher, but its draft stays for the next search.
              setScreening(false)
              // The answer goes up to the panel, which shows it without a turn being submitted
              // here.
              onScreened(answer)
            }}
            onSendWithQuestion={(spec) => {
              setScreening(false)
              // The conditions have to be in the store before the turn is submitted, because
              // submitTurn is called without arguments. In the other order the question would
              // leave without them.
              controller.setScreenSpec(spec)
              controller.submitTurn()
            }}
            onClose={() => setScreening(false)}
          />
        </LateBoundary>
      )}
      <ThinkingToggle />
      <span className="agent-composer__gap" />
      <ModelPicker disabled={isPending} hasImages={hasImages} />
      {voice.featureOn && (
        <IconButton
          icon={<Icon icon={Mic} />}
          aria-label={t('chartAgentVoice.tool.start')}
          aria-busy={voice.state === 'requesting' || voice.state === 'processing'}
          disabled={voice.disabled}
          onClick={voice.toggle}
        />
      )}
      {isPending ? (
        <IconButton
          variant="subtle"
          icon={<Icon icon={Square} size="sm" fill="currentColor" />}
          aria-label={t('chartAgent.composer.stop')}
          onClick={() => controller.stopTurn()}
        />
      ) : (
        <IconButton
          variant="subtle"
          icon={<Icon icon={ArrowUp} />}
          aria-label={t('chartAgent.composer.send')}
          disabled={!canSend}
          onClick={() => controller.submitTurn()}
        />
      )}
    </div>
  )
}

/** What goes with the question. A click leaves it out, and another puts the data of another screen back. */
function ContextChips({ controller, bars }: Pick<ComposerProps, 'controller' | 'bars'>) {
  const { t } = useI18n()
  // Each selector picks one small value, so typing in the field does not by itself render the
  // chips again.
  const data = useStore(controller.store, ({ additions }) => additions.entry?.data)
  // The data of the entry stays in the store when it is left out, and only the key 'entry' in
  // `off` marks it. That is why a second click can bring it back.
  const isLeftOut = useStore(controller.store, ({ additions }) => additions.off.has('entry'))
  // Compared with undefined rather than tested for truth, so any id that is set counts.
  const isRefining = useStore(controller.store, ({ additions }) => additions.refineDraftId !== undefined)
  const hasConditions = useStore(controller.store, ({ additions }) => additions.screenSpec !== undefined)
  const badge = useStore(controller.store, ({ additions: { entry } }) => (entry ? entryOriginLabel(entry) : null))
  // Without data this is undefined, and the chip is not drawn.
  const label = data && t('chartAgent.entry.attached', { label: entryDataLabel(data) })
  // Names what the next click will do, not the present state. The present state is told by
  // aria-pressed, which is true while the data goes along.
  const toggleLabel = isLeftOut ? 'chartAgent.composerBar.contextPutBack' : 'chartAgent.composerBar.contextLeaveOut'
  // The entry's chip is a toggle and stays in place. The others carry an X, and their buttons call
  // the controller without an argument or clear the selected bars. The origin badge is plain text
  // and can't be pressed.
  return (
    <>
      {badge && <span className="agent-composer__origin">{badge}</span>}
      {label && (
        <Tooltip content={t(toggleLabel, { name: label })}>
          <button
            type="button"
            className="agent-composer__context"
            aria-pressed={!isLeftOut}
            onClick={() => controller.toggleContext('entry')}
          >
            <span>{label}</span>
          </button>
        </Tooltip>
      )}
      {isRefining && (
        <button type="button" className="agent-composer__context" onClick={() => controller.refineDraft()}>
          <span>{t('chartAgent.pine.refining')}</span>
          <Icon icon={X} size="sm" aria-hidden />
        </button>
      )}
      {hasConditions && (
        <Tooltip content={t('chartAgent.composerBar.contextLeaveOut', { name: t('chartAgentScreen.chip.aria') })}>
          <button type="button" className="agent-composer__context" onClick={() => controller.setScreenSpec()}>
            <span>{t('chartAgentScreen.chip.aria')}</span>
            <Icon icon={X} size="sm" aria-hidden />
          </button>
        </Tooltip>
      )}
      {bars.selection && (
        <Tooltip content={t('chartAgent.composer.clearBars')}>
          <button type="button" className="agent-composer__context" onClick={bars.clear}>
            <span>{selectedBarsLabel(bars.selection)}</span>
            <Icon icon={X} size="sm" aria-hidden />
          </button>
        </Tooltip>
      )}
    </>
  )
}

/** What the user should know before the next question, and what can be done about it. */
function StatusLines({
  controller,
  bars,
  voice,
}: Pick<ComposerProps, 'controller' | 'bars'> & { voice: ComposerVoice }) {
  // The result is not needed. The call ties these lines to the chosen language, because
  // composerStatusLines is given no translator.
  useI18n()
  // Taken whole, since composerStatusLines receives the entire panel state. The component
  // therefore renders on each change of the store, typing included.
  const panel = useStore(controller.store)
  const policy = useAgentPolicy()
  const isSignedIn = useAuthStore((state) => state.isLoggedIn)
  const modelNotice = useAgentPreferences((state) => state.notice)
  const choice = useAgentPreferences((state) => state.choice)
  // Errors with images are kept in a store of their own, apart from the panel state above.
  const imagesError = useStore(controller.images.store, (state) => state.error)
  // A change that waits for a click is told of until its time is up.
  useExpiryCountdown(nextExpiryOf(panel.conversation.turns))
  // Everything the lines depend on is passed in, so the hooks stay here and the choice of lines
  // stays in a plain function. Image trouble has two sources: a stored error, and a refusal worked
  // out anew on each render from the additions, the policy and the chosen model, so it changes as
  // soon as another model is chosen.
  const lines = composerStatusLines({
    controller,
    panel,
    policy,
    isSignedIn,
    selection: bars,
    // Drops the promise, so that the action returns nothing to the button that runs it.
    refreshPolicy: () => void refreshPolicy(),
    modelNotice,
    voice,
    images: {
      error: imagesError,
      refusal: whyImagesAreRefused({
        additions: panel.additions,
        policy: policy.policy,
        model: selectedModelOf(policy.policy, choice),
      }),
    },
  })
  // The key is taken out first because React keeps it for itself and Status does not accept it.
  // The order of the lines is the one that composerStatusLines returns.
  return lines.map(({ key, ...line }) => <Status key={key} {...line} />)
}

/**
 * Draws one line. Without actions the default is an empty list, and the row of buttons is left
 * out.
 */
function Status({ tone, text, detail, actions = [] }: Omit<StatusLine, 'key'>) {
  // An error gets the role alert, which screen readers announce at once, while other lines wait
  // politely as a status. The buttons use their label as the key, so the labels within one line
  // have to differ.
  return (
    <div className="agent-composer__status" data-tone={tone} role={tone === 'error' ? 'alert' : 'status'}>
      <p>
        {text}
        {detail && <span>{detail}</span>}
      </p>
      {actions.length > 0 && (
        <div className="agent-composer__actions">
          {actions.map(({ label, onClick }) => (
            <Button key={label} size="sm" variant="ghost" onClick={onClick}>
              {label}
            </Button>
          ))}
        </div>
      )}
    </div>
  )
}
