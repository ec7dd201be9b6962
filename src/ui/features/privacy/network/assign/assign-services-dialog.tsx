// Lets the user choose the services that go through one profile.
import type { NetworkProfile } from '../../../../../shared/privacy/network-profile';
import { Button } from '../../../../kit/controls/button';
import { Spinner } from '../../../../kit/controls/spinner';
import { useRunning } from '../../../../kit/controls/use-running';
import { DialogBody, DialogDescription, DialogFooter, DialogHeader, DialogTitle } from '../../../../kit/dialogs/dialog';
import { ModalDialog } from '../../../../kit/dialogs/modal-dialog';
import { ProfileTypeIcon } from '../../../../kit/icons/profile-type-icon';
import { toast } from '../../../../logic/toasts/toast-queue';
import { useTranslator } from '../../../../texts/ui-translator';
import { IconTile } from '../profile-marks';
import { useOpening } from '../use-opening';
import { useAssignments } from './assignments';
import { ServiceAssignList } from './service-assign-list';

/**
 * `open` follows `profile`, but the content is drawn from `shown`, so it doesn't depend on a prop
 * that is null once the dialog closes. A new `key` makes React mount `Choices` afresh; that
 * matters because `useAssignments` reads its starting ticks only on mount.
 */
export function AssignServicesDialog({ profile, onClose }: { profile: NetworkProfile | null; onClose: () => void }) {
  const { shown, key } = useOpening(profile);
  return (
    <ModalDialog open={profile !== null} onOpenChange={onClose}>
      {shown && <Choices key={key} profile={shown} onClose={onClose} />}
    </ModalDialog>
  );
}

/**
 * Ticks live only in this component until saved, so cancelling leaves the services as they were.
 */
function Choices({ profile: { id, name, type }, onClose }: { profile: NetworkProfile; onClose: () => void }) {
  const { t, tp } = useTranslator();
  const { checked, toggle, apply } = useAssignments(id);
  // While the save runs, both buttons are disabled, so it can't be started twice or cancelled
  // halfway from the footer.
  const [running, run] = useRunning<'save'>();

  // `apply` answers false when a changed service did not end up as ticked. The dialog then stays
  // open with its ticks, and no success is announced.
  async function save() {
    if (!(await apply(id))) return;
    // Counts all ticked services, not only the changed ones: two that already used the profile
    // plus one new tick gives 3. It is 0 when everything was unticked. The footer shows the same
    // total before saving.
    toast.success(tp('network.assign.saved', checked.size, { name }));
    onClose();
  }

  return (
    <>
      <DialogHeader className="flex items-center gap-3.5">
        <IconTile>
          <ProfileTypeIcon type={type} />
        </IconTile>
        <div className="min-w-0">
          <DialogTitle>{t('network.assign.title', { name })}</DialogTitle>
          <DialogDescription>{t('network.assign.body')}</DialogDescription>
        </div>
      </DialogHeader>
      <DialogBody>
        <ServiceAssignList profileId={id} checked={checked} onToggle={toggle} />
      </DialogBody>
      <DialogFooter className="items-center">
        <span className="mr-auto text-caption text-muted">{tp('network.usedBy', checked.size)}</span>
        <Button disabled={running !== null} onClick={onClose}>
          {t('common.cancel')}
        </Button>
        <Button variant="primary" disabled={running !== null} onClick={() => void run('save', save)}>
          {running && <Spinner />}
          {t('network.assign.save')}
        </Button>
      </DialogFooter>
    </>
  );
}
