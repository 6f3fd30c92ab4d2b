import type { AiAssistNode } from './assist-contract.ts'

export interface AssistRequest {
  stage: string
  nodes: AiAssistNode[]
  screenshotJpegBase64?: string
}

/** `named` finds a node of the request by its text, label, placeholder or selector. */
export type Script = (named: (label: string) => number | undefined) => object | Promise<object>

/** A service that follows a script for each stage, and knows nothing at any other. */
export function scriptedService(scripts: Record<string, Script> = {}) {
  const requests: AssistRequest[] = []
  const events: Record<string, unknown>[] = []
  return {
    requests,
    events,
    stages: () => requests.map(({ stage }) => stage),
    onAiAssistTelemetry: (event: unknown) => void events.push(event as Record<string, unknown>),
    aiAssistRequest: async (payload: unknown): Promise<unknown> => {
      const request = payload as AssistRequest
      requests.push(request)
      const named = (label: string) =>
        request.nodes.find(({ text, ariaLabel, placeholder, selectorHint }) =>
          [text, ariaLabel, placeholder, selectorHint].includes(label),
        )?.id
      return scripts[request.stage]?.(named) ?? { verdict: 'uncertain' }
    },
  }
}

export function clicks(label: string): Script {
  return (named) => ({ verdict: 'act', action: 'click-node', nodeId: named(label) })
}

export function binds(title: string, body: string): Script {
  return (named) => ({
    verdict: 'act',
    action: 'fill-editor-pair',
    nodeId: named(title),
    secondaryNodeId: named(body),
  })
}
