// Answers the page's questions about services and workspaces, and changes both lists.
import type { ServiceCatalog } from '../../catalog/catalog';
import type { ServiceRegistry } from '../../services/registry';
import type { ServiceRuntime } from '../../services/runtime';
import type { WorkspaceService } from '../../workspaces/workspace-service';
import type { RequestHandlers } from './request-handlers';

/**
 * From the catalog and the runtime one reading operation each is enough. The registry and the
 * workspaces come whole, as their lists are also changed here.
 */
export type ServiceRequestsDeps = {
  catalog: Pick<ServiceCatalog, 'publicCatalog'>;
  registry: ServiceRegistry;
  runtime: Pick<ServiceRuntime, 'all'>;
  workspaces: WorkspaceService;
  activeService: () => string | null;
  activate: (id: string | null) => void;
};

/**
 * Most handlers are the operations themselves, so the page's arguments and the results pass
 * through unchanged, and so does an error. They are taken off their objects here, so none of them
 * may rely on `this` being the registry, the catalog or the workspaces.
 */
export const serviceRequests = (deps: ServiceRequestsDeps): RequestHandlers => {
  const { catalog, registry, runtime, workspaces } = deps;
  return {
    'services:catalog': catalog.publicCatalog,
    'services:list': registry.list,
    'services:states': runtime.all,
    'services:active': deps.activeService,
    'services:add': registry.add,
    'services:update': registry.update,
    'services:remove': registry.remove,
    'services:reorder': registry.reorder,
    'services:activate': (id) => deps.activate(id),

    'workspaces:list': workspaces.list,
    'workspaces:add': workspaces.add,
    'workspaces:update': workspaces.update,
    'workspaces:remove': workspaces.remove,
    'workspaces:reorder': workspaces.reorder,
    'workspaces:activate': workspaces.activate,
  };
};
