export { PlaceholderPage as AgentManagementPage } from '../PlaceholderPage.tsx'
