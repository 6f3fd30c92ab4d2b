export { PlaceholderPage as OfficialMediaPlacement } from '../PlaceholderPage.tsx'
