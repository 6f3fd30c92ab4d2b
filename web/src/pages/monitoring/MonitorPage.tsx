export { PlaceholderPage as MonitorPage } from '../PlaceholderPage.tsx'
