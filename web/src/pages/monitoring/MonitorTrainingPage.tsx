export { PlaceholderPage as MonitorTrainingPage } from '../PlaceholderPage.tsx'
