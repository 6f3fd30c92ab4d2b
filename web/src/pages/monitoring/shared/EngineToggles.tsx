import { engineLabel, MONITOR_ENGINES } from '../../../domain/monitor-engines.ts'
import { Filter } from '../../../ui/controls/Filter.tsx'
import { toggleGroupSelection } from '../../../ui/lists/group-selection.ts'

interface EngineTogglesProps {
  label: string
  /** In the order in which they were switched on. */
  chosen: readonly string[]
  onChange: (engines: string[]) => void
}

export function EngineToggles({ label, chosen, onChange }: EngineTogglesProps) {
  return (
    <fieldset className="col-span-full">
      <legend className="vyr-legend">{label}</legend>
      <div className="vyr-actions">
        {MONITOR_ENGINES.map((engine) => (
          <Filter
            key={engine}
            pressed={chosen.includes(engine)}
            onClick={() => onChange(toggleGroupSelection(chosen, [engine]))}
          >
            {engineLabel(engine)}
          </Filter>
        ))}
      </div>
    </fieldset>
  )
}
