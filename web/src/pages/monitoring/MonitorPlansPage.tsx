export { PlaceholderPage as MonitorPlansPage } from '../PlaceholderPage.tsx'
