// Where other parts of the agent join a finished answer, each by a row. A place without rows shows nothing.
import type { ComponentType } from 'react'
import { TurnAlerts } from '#agent/actions/alerts/AgentAlertListView.tsx'
import { TurnAction } from '#agent/actions/cards/TurnAction.tsx'
import { PineDraftCard } from '#agent/actions/scripts/drafts/PineDraftCard.tsx'
import { TurnAnalysisEvidence } from '#agent/answers/evidence/analysis/AnalysisEvidenceCards.tsx'
import { EvidenceSourceList } from '#agent/answers/evidence/EvidenceSourceList.tsx'
import { HelpPointers } from '#agent/answers/evidence/HelpPointers.tsx'
import { ClientResearchCard } from '#agent/answers/evidence/research/ClientResearchCard.tsx'
import { ResearchEvidenceCards } from '#agent/answers/evidence/research/ResearchEvidenceCards.tsx'
import { TurnStructureCards } from '#agent/answers/evidence/structure/TurnStructureCards.tsx'
import { SaveToAiCanvasButton } from '#agent/answers/feedback/SaveToAiCanvasButton.tsx'
import { TurnFeedback } from '#agent/answers/feedback/TurnFeedback.tsx'
import { AnsweringModel } from '#agent/models/AnsweringModel.tsx'
import type { Turn } from '#packages/core/agent/Turn.ts'

type TurnPart = ComponentType<{ turn: Turn; citedIds: readonly string[] }>

interface TurnPlaces {
  /** Below the text, as a part of the answer. */
  answer: readonly TurnPart[]
  /** In the fold of sources. A part that has nothing to show for a turn renders null. */
  sources: readonly TurnPart[]
  /** Below the text: what the answer proposes to do. */
  cards: readonly TurnPart[]
  /** Beside the button that copies the answer: what else can be done with it, and who has written it. */
  tools: readonly TurnPart[]
}

export const TURN_PLACES: TurnPlaces = {
  answer: [TurnStructureCards, HelpPointers],
  sources: [ResearchEvidenceCards, EvidenceSourceList, TurnAnalysisEvidence, ClientResearchCard],
  cards: [PineDraftCard, TurnAction, TurnAlerts],
  tools: [TurnFeedback, SaveToAiCanvasButton, AnsweringModel],
}
