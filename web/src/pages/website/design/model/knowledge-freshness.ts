import type { DesignReply } from './design-reply.ts'
import { sectionTitle, type DesignSection, type WebsiteDesign } from './design.ts'

/** What was written in the same second as the design isn't newer than it. */
const TOLERANCE_MS = 1000

type Knowledge = Pick<DesignReply, 'knowledge' | 'updatedAt'>

/** The knowledge of a module that has changed since the design was saved. */
export function staleKnowledge({ sourceIds }: DesignSection, reply: Knowledge) {
  return (sourceIds ?? []).flatMap((id) => {
    const entry = reply.knowledge.find((one) => one.id === id)
    return entry && isNewer(entry.updatedAt, reply)
      ? { id, title: entry.title || '未命名知识' }
      : []
  })
}

export function affectedModules({ pages }: WebsiteDesign, reply: Knowledge) {
  return pages.flatMap((page) =>
    page.sections.flatMap((section, index) =>
      staleKnowledge(section, reply).length > 0
        ? { page, index, title: sectionTitle(section, index) }
        : [],
    ),
  )
}

export function unreferencedNewKnowledge({ pages }: WebsiteDesign, reply: Knowledge) {
  const named = pages.flatMap((page) => page.sections).flatMap((one) => one.sourceIds ?? [])
  return reply.knowledge.filter(
    ({ id, createdAt }) => isNewer(createdAt, reply) && !named.includes(id),
  )
}

function isNewer(time: string, { updatedAt }: Knowledge): boolean {
  return Date.parse(time) > Date.parse(updatedAt) + TOLERANCE_MS
}
