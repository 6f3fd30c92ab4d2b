/*
 * Draws a collapsible card with a title and a badge in its summary, and declares the props that
 * the panels beside the stage share.
 */
import type { ComponentProps } from 'react'
import { Chip } from '../../../../ui/status/Chip.tsx'
import type { WebsiteDesign } from '../model/design.ts'
import type { StudioView } from '../studio/use-studio-view.ts'
import type { DesignWorkspace } from '../use-design-workspace.ts'

/** What every panel beside the stage works on. */
export interface DraftPanelProps {
  workspace: DesignWorkspace
  draft: WebsiteDesign
  view: StudioView
}

interface PanelFoldProps extends ComponentProps<'details'> {
  title: string
  badge: string
}

/**
 * The remaining props go to the native element, among them the ref through which the studio opens
 * the fold. They are spread last, so a className given here replaces the card's classes instead of
 * adding to them.
 */
export function PanelFold({ title, badge, children, ...details }: PanelFoldProps) {
  return (
    <details className="vyr-card vyr-design-fold" {...details}>
      <summary>
        <b className="mr-auto flex-none">{title}</b>
        <Chip className="min-w-0 shrink" title={badge}>
          <span className="truncate">{badge}</span>
        </Chip>
      </summary>
      {children}
    </details>
  )
}
