import { ConsoleApi } from '../../../api/index.ts'
import { asText, lenient } from '../../../contracts/lenient.ts'
import { asObject, listFromReply, readId } from '../../../contracts/readers.ts'
import { readGenerationUnitCost } from '../../../contracts/website/article-task.ts'
import { useResource, type Resource } from '../../../ui/hooks/use-resource.ts'

export type WebsiteTaskOptions = Awaited<ReturnType<typeof loadOptions>>

/** What the task dialog offers. The price is gone while it is read again, so no old one is confirmed. */
export function useWebsiteTaskOptions(reloads: number): Resource<WebsiteTaskOptions> {
  return useResource(`website-task-options:${reloads}`, loadOptions)
}

const readNamed = lenient({ id: readId, name: asText })
const readKeyword = lenient({
  id: readId,
  keyword: asText,
  /** Empty ones stay, because a task names its question by its place. */
  longTailKeywords: (entries) =>
    Array.isArray(entries) ? entries.map((entry) => asText(asObject(entry).q ?? entry)) : [],
})

async function loadOptions() {
  const [commands, keywords, brand, albums, costs] = await Promise.all([
    ConsoleApi.commandTemplates(),
    ConsoleApi.keywords(),
    ConsoleApi.brand(),
    ConsoleApi.albumCategories(),
    ConsoleApi.creditCosts(),
  ])
  const toOption = ({ id, name }: { id: string; name: string }) => ({ value: id, label: name })
  return {
    commands: commands.map(toOption),
    keywords: listFromReply(keywords).map(readKeyword),
    brand: asText(asObject(brand).brandName),
    albums: listFromReply(albums).map(readNamed).map(toOption),
    unitCost: readGenerationUnitCost(costs),
  }
}
