// Gives control of every service at once: as a button, and as a question that is asked one time.
import { Button } from '../../../../kit/controls/button';
import { Callout } from '../../../../kit/controls/callout';
import { Spinner } from '../../../../kit/controls/spinner';
import { useRunning } from '../../../../kit/controls/use-running';
import { toast } from '../../../../logic/toasts/toast-queue';
import { dismissLiveViewPermissionsPrompt, setAllLiveViewPermissions, setLiveViewOptions } from '../live-view-actions';
import { useLiveViewTranslator } from '../live-view-translator';
import { toastFailure } from '../result-texts';
import { useAllowAllCounts } from './attention';
import { ExplainedText } from './fact-list';

/**
 * Sets the permission of the services to control in one request, shared by a button and a prompt.
 * useAllowAll joins the counts, the request and the note about skipped services; it also reports a
 * failure, so its callers just tell null from a number. The button then says how many changed. The
 * prompt goes on to make control the default for new services and closes itself.
 */
function useAllowAll() {
  const { t, tp } = useLiveViewTranslator();
  const { targets, skipped } = useAllowAllCounts();
  /** How many have changed; null: it failed, and the user was told. */
  async function allowAll() {
    const result = await setAllLiveViewPermissions('control');
    if (!result.ok) toastFailure(t('allowAll.failed'), result);
    return result.ok ? result.changed : null;
  }
  return { targets, allowAll, description: skipped > 0 ? tp('allowAll.skipped', skipped) : undefined };
}

export function LiveViewAllowAllAction() {
  const { t, tp } = useLiveViewTranslator();
  const { targets, allowAll, description } = useAllowAll();
  const [running, run] = useRunning<'allow'>();
  async function allow() {
    const changed = await allowAll();
    // Null and 0 both fail this test. The next line picks out the 0, so after a failure no second
    // toast follows.
    if (changed) toast.success(tp('allowAll.done', changed), { description });
    if (changed === 0) toast.info(t('allowAll.none'), { description });
  }
  // The title is on the wrapper and says why nothing can be done when there are no targets and the
  // button is disabled.
  return (
    <span className="flex" title={t(targets > 0 ? 'allowAll.actionLabel' : 'allowAll.none')}>
      <Button
        size="sm"
        aria-label={t('allowAll.actionLabel')}
        disabled={running !== null || targets === 0}
        onClick={() => void run('allow', allow)}
      >
        {t('allowAll.action')}
      </Button>
    </span>
  );
}

export function LiveViewPermissionsPrompt({ onAnswered }: { onAnswered: () => void }) {
  const { t, tp } = useLiveViewTranslator();
  const { targets, allowAll, description } = useAllowAll();
  const [running, run] = useRunning<'allow'>();
  // Serves both answers: keeping things as they are comes straight here, allowing comes here at
  // its end. The store is told first, then the parent.
  function dismiss() {
    dismissLiveViewPermissionsPrompt();
    onAnswered();
  }
  async function allow() {
    // After a failure the prompt stays open for another try. A count of 0 is no failure and goes
    // on.
    if ((await allowAll()) === null) return;
    const result = await setLiveViewOptions({ newServicePermission: 'control' });
    // The existing services have changed by now, so a failure here gets its own toast and does not
    // hold back the success message or keep the prompt open.
    if (!result.ok) toastFailure(t('newServices.failed'), result);
    toast.success(t('prompt.done'), { description });
    dismiss();
  }
  return (
    <Callout title={t('prompt.title')}>
      <ExplainedText text={tp('prompt.body', targets)} info={t('prompt.info')} />
      <div className="mt-2.5 flex flex-wrap gap-2">
        <Button size="sm" variant="primary" disabled={running !== null} onClick={() => void run('allow', allow)}>
          {running && <Spinner />}
          {t('prompt.allow')}
        </Button>
        <Button size="sm" disabled={running !== null} onClick={dismiss}>
          {t('prompt.keep')}
        </Button>
      </div>
    </Callout>
  );
}
