// Without screen sharing no page gets a picture of the screen.
import { markSubstitute, neverCalls } from '../../base/substitutes/substitute';

/**
 * Answers in place of screen sharing with fixed values: the status is unavailable with no shares,
 * permission is refused, a request for display media gets null, and the remaining calls do nothing
 * or answer false.
 */
const nothing = async () => {};

export const createScreenShareSubstitute = () =>
  markSubstitute({
    status: () => ({
      available: false,
      enabled: false,
      disabledReason: null,
      shares: [],
      pickerOpen: false,
      blocked: [],
    }),
    onChange: neverCalls,
    stopSharing: nothing,

    checkPermission: () => false,
    handlePermissionRequest: async () => false,
    handleDisplayMediaRequest: async () => null,
    handleServiceMedia() {},
    setServerOff() {},
    sharing: () => false,

    start() {},
    stop: nothing,
  });
