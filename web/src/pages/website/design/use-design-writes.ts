import { isRefusedWith } from '../../../api/replies.ts'
import { WebsiteDesignApi } from '../../../api/website-design.ts'
import { useRequestKey } from '../../../ui/hooks/use-request-key.ts'
import type { DesignWorkspace } from './use-design-workspace.ts'

const NOTICES = {
  save: '草稿已保存，未改变线上官网。',
  publish: '官网已发布。',
  restore: '历史版本已恢复到草稿，尚未发布。',
}

export type DesignWrites = ReturnType<typeof useDesignWrites>

/** The free writes. Each keeps its request id until it succeeds or what it sends changes. */
export function useDesignWrites(workspace: DesignWorkspace, onChanged: () => void) {
  const requestKey = useRequestKey()
  const { reply, draft, dirty, confirm } = workspace
  const expectedVersion = reply.version

  const write = <Body>(
    kind: keyof typeof NOTICES,
    body: Body,
    send: (body: Body, key: string) => Promise<unknown>,
  ) =>
    workspace.run(kind, '操作未确认，输入已保留，可重试原操作', async (step) => {
      try {
        await step(() => send(body, requestKey.keyFor(JSON.stringify([kind, body]))))
      } catch (error) {
        // An earlier "官网已发布。" must not stand beside this failure.
        workspace.notify('')
        throw error
      }
      requestKey.done()
      await workspace.reload(step)
      onChanged()
      workspace.notify(NOTICES[kind], kind !== 'save')
    })

  return {
    save: () => write('save', { expectedVersion, design: draft }, WebsiteDesignApi.save),
    restore: async (revisionId: string | number | undefined) => {
      if (dirty && !(await confirm('恢复历史版本会替换未保存编辑，是否继续？'))) return
      await write('restore', { expectedVersion, revisionId }, WebsiteDesignApi.restore)
    },
    publish: async (previewToken: string, onOutdated: () => void) => {
      const message =
        '确认将已保存并预览的草稿发布到官网？包含原菜单已保存内容与当前版式，不扣生成算力。'
      if (!(await confirm({ title: '发布官网', message, confirmLabel: '发布' }))) return
      await write('publish', previewToken, (token, key) =>
        WebsiteDesignApi.publish(token, key).catch((error: unknown) => {
          if (isRefusedWith(error, 'WEBSITE_PREVIEW_CHANGED')) onOutdated()
          throw error
        }),
      )
    },
  }
}
