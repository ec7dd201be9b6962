// Whether somebody has been through the first-run wizard on this computer.
const KEY = 'hv.onboarded';

export function isOnboarded(): boolean {
  try {
    return localStorage.getItem(KEY) === '1';
  } catch {
    return false;
  }
}

export function markOnboarded() {
  try {
    localStorage.setItem(KEY, '1');
  } catch {
    // the wizard would begin with its first step again
  }
}
