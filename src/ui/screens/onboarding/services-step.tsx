// Several services at once, each with one press.
import { ArrowRight, Check, Search } from 'lucide-react';
import { Checkbox } from 'radix-ui';
import { type ReactNode, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { PublicCatalogEntry } from '../../../shared/services/catalog';
import { Button } from '../../kit/controls/button';
import { Spinner } from '../../kit/controls/spinner';
import { TextInput } from '../../kit/controls/text-input';
import { ServiceIconTile } from '../../kit/icons/service-icon-tile';
import { StatusBadge } from '../../kit/icons/status-badge';
import { addService } from '../../logic/actions/services';
import { setOnboarding } from '../../logic/dialogs/dialog-store';
import { uniqueName } from '../../logic/model/names';
import { toast } from '../../logic/toasts/toast-queue';
import { useAppStore } from '../../state/store/app-store';
import { getTranslator, useTranslator } from '../../texts/ui-translator';
import { searchEntries } from '../add-service/catalog-search';
import { NetworkChoice } from '../add-service/network-choice';
import { WizardFooter, WizardHeading } from './wizard-parts';
import { twinParts, wizardCatalog } from './wizard-services';

/** One after the other, so that each gets a name that is still free. Answers the ids of those that were added. */
async function addAll(types: readonly string[], networkProfileId: string | null): Promise<string[]> {
  // Catalog and network profiles are read once for the whole run. The names in use are read again
  // in each round.
  const { catalog, networkProfiles } = useAppStore.getState();
  const addedIds: string[] = [];
  for (const type of types) {
    // A type without a short name is sent without any name, as Telegram is in the test.
    const shortName = catalog.find(({ id }) => id === type)?.shortName;
    // Must stay inside the loop: the service added a round earlier may have taken the name. With
    // 'Calendar' in use, the next one becomes 'Calendar 2'.
    const names = useAppStore.getState().services.map(({ name }) => name);
    // Waiting here keeps the requests in a row. Keys that do not apply are left out altogether.
    // Once there are network profiles, a null choice is sent too, as an explicit value.
    const service = await addService({
      type,
      ...(shortName && { name: uniqueName(shortName, names) }),
      ...(networkProfiles.length > 0 && { networkProfileId }),
    });
    // A failed addition leaves no id and the loop goes on. Three types of which the second fails
    // give two ids, still in the order of ticking.
    if (service) addedIds.push(service.id);
  }
  // May be empty, which the caller takes as a sign to stay on the step.
  return addedIds;
}

/**
 * The wizard passes false as back when there is no earlier step to return to, and the footer then
 * shows nothing in its place. onAdded gets at least one id, from new services or from those that
 * were there before.
 */
export type ServicesStepProps = { back: ReactNode; onAdded: (ids: readonly string[]) => void };

/**
 * Keeps the ticked types apart from the search, so a service stays chosen while the query hides
 * its card. The ticks go through add and addAll, and the resulting ids go to onAdded, which ends
 * the step.
 */
export function ServicesStep({ back, onAdded }: ServicesStepProps) {
  const { t, tp } = useTranslator();
  const catalog = useAppStore((state) => state.catalog);
  const [query, setQuery] = useState('');
  /** In the order in which they were ticked. */
  const [chosen, setChosen] = useState<readonly string[]>([]);
  // One choice for all services of a run. Null stands until the user picks a profile.
  const [networkProfileId, setNetworkProfileId] = useState<string | null>(null);
  const [isAdding, setIsAdding] = useState(false);
  // The map makes a new array at each read. useShallow compares the ids and hands back the old
  // array when they are equal, without which each read would look like a change.
  const earlierIds = useAppStore(useShallow(({ services }) => services.map(({ id }) => id)));
  // With services already there and nothing ticked, the step can be left as it is. One tick turns
  // the button from going on into adding, and removing that tick turns it back.
  const isContent = chosen.length === 0 && earlierIds.length > 0;
  // The catalog is sorted and narrowed before the search, so entries that need an address cannot
  // be found by typing either.
  const found = searchEntries(wizardCatalog(catalog), query);

  // Unticking and ticking again moves a type to the end: from [a, b], pressing a twice gives [b],
  // then [b, a]. The order matters, for it decides which service is added first and so which one
  // opens at the end.
  const toggle = (type: string) =>
    setChosen((types) => (types.includes(type) ? types.filter((other) => other !== type) : [...types, type]));

  // Works with the ticks as they were when the button was pressed. A card pressed during the run
  // changes neither what is added nor the count of failures.
  async function add() {
    // Disables the button, so a second press cannot start the same run again.
    setIsAdding(true);
    setOnboarding(true); // or the first added service would bring up the overview
    const addedIds = await addAll(chosen, networkProfileId);
    setIsAdding(false);
    // Three ticked and two added make one failure: the message appears and the wizard still goes
    // on with the two.
    const failed = chosen.length - addedIds.length;
    // The translator is fetched after the wait, whereas tp belongs to the render in which the
    // button was pressed.
    if (failed > 0) toast.error(getTranslator().tp('home.onboarding.failedSome', failed));
    // With no id the step stays and keeps its ticks for another try.
    if (addedIds.length > 0) onAdded(addedIds);
  }

  // The count in the footer is that of all ticked types, not just the visible ones, so it tells of
  // choices that the search hides. The add button is also disabled when nothing is ticked.
  return (
    <>
      <div className="flex flex-col gap-4 pt-5">
        <WizardHeading title={t('home.onboarding.servicesTitle')}>{t('home.onboarding.servicesBody')}</WizardHeading>
        <div className="relative">
          <Search aria-hidden className="pointer-events-none absolute top-2.5 left-3 size-4 text-subtle" />
          <TextInput
            autoFocus
            value={query}
            placeholder={t('home.onboarding.searchServices')}
            aria-label={t('home.onboarding.searchServices')}
            onChange={(event) => setQuery(event.target.value)}
            className="pl-9"
          />
        </div>
        <NetworkChoice value={networkProfileId} onChange={setNetworkProfileId} />
        {found.length === 0 && (
          <p role="status" className="py-8 text-center text-body text-muted">
            {t('home.onboarding.noMatch', { query: query.trim() })}
          </p>
        )}
        <div className="grid grid-cols-[repeat(auto-fill,minmax(200px,1fr))] gap-2">
          {found.map((entry) => (
            <ServiceCard
              key={entry.id}
              entry={entry}
              isChosen={chosen.includes(entry.id)}
              onToggle={() => toggle(entry.id)}
            />
          ))}
        </div>
        <p className="text-center text-caption text-subtle">{t('home.onboarding.customHint')}</p>
      </div>
      <WizardFooter back={back}>
        {chosen.length > 0 && (
          <span role="status" className="text-body-sm text-muted">
            {tp('home.onboarding.selected', chosen.length)}
          </span>
        )}
        {isContent ? (
          <Button variant="primary" size="lg" onClick={() => onAdded(earlierIds)}>
            {t('common.next')}
            <ArrowRight aria-hidden />
          </Button>
        ) : (
          <Button variant="primary" size="lg" disabled={isAdding || chosen.length === 0} onClick={() => void add()}>
            {isAdding && <Spinner />}
            {isAdding && t('home.onboarding.adding')}
            {!isAdding && chosen.length === 0 && t('home.addService')}
            {!isAdding && chosen.length > 0 && tp('home.onboarding.addSelected', chosen.length)}
          </Button>
        )}
      </WizardFooter>
    </>
  );
}

/**
 * onToggle takes no value: the new state of the checkbox is ignored, since the step works it out
 * from its own list.
 */
type ServiceCardProps = { entry: PublicCatalogEntry; isChosen: boolean; onToggle: () => void };

function ServiceCard({ entry, isChosen, onToggle }: ServiceCardProps) {
  // The whole catalog, not the search result. Otherwise a card would lose its badge as soon as the
  // search hides the entry that its name begins with.
  const catalog = useAppStore((state) => state.catalog);
  // The split is for the eye only. The label and the tooltip keep the full name, so two variants
  // of one base stay distinct.
  const { base, variant } = twinParts(entry, catalog);
  return (
    <Checkbox.Root
      checked={isChosen}
      onCheckedChange={onToggle}
      aria-label={entry.name}
      title={entry.name}
      className="group flex h-15 items-center gap-3 rounded-lg border border-line bg-surface px-3 text-left shadow-low transition-[border-color,background-color] duration-150 hover:border-line-strong hover:bg-surface-hover data-[state=checked]:border-ring data-[state=checked]:bg-accent-soft"
    >
      <ServiceIconTile type={entry.id} name={entry.name} size={32} />
      <span className="min-w-0 flex-1">
        <span className="line-clamp-2 font-medium text-body-sm leading-tight">{base}</span>
        {variant && <StatusBadge className="mt-0.5 max-w-full truncate">{variant}</StatusBadge>}
      </span>
      <span
        aria-hidden
        className="flex size-4.5 shrink-0 items-center justify-center rounded-full border-[1.5px] border-control text-white group-data-[state=checked]:border-accent-fill group-data-[state=checked]:bg-accent-fill"
      >
        <Checkbox.Indicator>
          <Check strokeWidth={3.2} className="size-3" />
        </Checkbox.Indicator>
      </span>
    </Checkbox.Root>
  );
}
