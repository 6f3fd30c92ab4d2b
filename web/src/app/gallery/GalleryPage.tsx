import { ChartSamples } from './ChartSamples.tsx'
import { DetailSamples } from './DetailSamples.tsx'
import { DialogSamples } from './DialogSamples.tsx'
import { EditorSamples } from './EditorSamples.tsx'
import { FieldSamples } from './FieldSamples.tsx'
import { FileSamples } from './FileSamples.tsx'
import { FoundationSamples } from './FoundationSamples.tsx'
import { ListSamples } from './ListSamples.tsx'
import { RowSamples } from './RowSamples.tsx'
import { StatusSamples } from './StatusSamples.tsx'
import { SwitchSamples } from './SwitchSamples.tsx'

/** Every component in every state, for whoever builds a page or changes a look. Development only. */
export function GalleryPage() {
  return (
    <main className="vyr-cols items-stretch gap-3.5 px-8 py-7">
      <FoundationSamples />
      <SwitchSamples />
      <FieldSamples />
      <StatusSamples />
      <ChartSamples />
      <RowSamples />
      <DetailSamples />
      <FileSamples />
      <DialogSamples />
      <EditorSamples />
      <ListSamples />
    </main>
  )
}
