import { element } from '../../kit/page/page-kit.ts'
import { make, part } from '../../kit/page/widgets.ts'
import type { Source, TurnView } from '../chat-contract.ts'
import type { ChatLook } from './chat-look.ts'
import { AMID_TEXT, clutterControls, SUGGESTIONS } from './clutter.ts'
import { escaped } from './markup.ts'

interface Row {
  element: HTMLElement
  turn: TurnView
  markup: string
  /** How many of its sources have been laid open. */
  shownCount: number
}

/** The turns of the open conversation, and the panel with their sources. */
export class Transcript {
  private readonly look: ChatLook
  private readonly rows = new Map<string, Row>()

  /** `sourceDelayMs` passes before each source appears. */
  constructor(look: ChatLook, sourceDelayMs: number, onSourcesOpened: () => void) {
    this.look = look
    element('#turns').addEventListener('click', ({ target }) => {
      const control = (target as HTMLElement).closest('[data-opens]')
      const row = [...this.rows.values()].find((one) => one.element.contains(control))
      if (!row) return
      this.openSources(row, sourceDelayMs)
      onSourcesOpened()
    })
  }

  show(turns: TurnView[]): void {
    for (const turn of turns.map(escaped)) {
      const row = this.rows.get(turn.id) ?? this.addRow(turn)
      row.turn = turn
      this.draw(row)
    }
    element('#turns').scrollTo({ top: element('#turns').scrollHeight })
  }

  private addRow(turn: TurnView): Row {
    const row = { element: make('<section></section>'), turn, markup: '', shownCount: 0 }
    element('#turns').append(row.element)
    this.rows.set(turn.id, row)
    return row
  }

  private draw(row: Row): void {
    const markup = this.look.turn(row.turn, shownSources(row))
    if (markup === row.markup) return
    row.markup = markup
    row.element.innerHTML = markup + (row.turn.state === 'done' ? SUGGESTIONS : '')
    part(row.element, '.mine > *').insertAdjacentHTML('beforeend', AMID_TEXT)
    clutterControls(row.element)
  }

  private openSources(row: Row, delayMs: number): void {
    for (const index of row.turn.sources.keys()) {
      const showNext = () => {
        row.shownCount = Math.max(row.shownCount, index + 1)
        this.draw(row)
        element('#panel').innerHTML = this.look.panel?.(row.turn, shownSources(row)) ?? ''
      }
      setTimeout(showNext, delayMs * (index + 1))
    }
  }
}

function shownSources({ turn, shownCount }: Row): Source[] {
  return turn.sources.slice(0, shownCount)
}
