// What the content area shows while no service is open: the overview, or a welcome before there is anything to see.
import { useAppStore } from '../store/app-store';
import { HomeDashboard } from './home-dashboard';
import { Welcome } from './welcome';
import './home.css';

export function HomeScreen() {
  const hasServices = useAppStore(({ services }) => services.length > 0);
  return (
    <div className="absolute inset-0 overflow-y-auto bg-canvas" data-testid="home-screen">
      <div aria-hidden className="home-backdrop pointer-events-none absolute inset-x-0 top-0 h-130" />
      <div className="relative grid min-h-full">{hasServices ? <HomeDashboard /> : <Welcome />}</div>
    </div>
  );
}
