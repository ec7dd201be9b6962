// The words of a banner: what has happened, then what follows from it.
export const BannerText = ({ title, body }: { title: string; body?: string }) => (
  <p className="line-clamp-3">
    <span className="me-1.5 font-semibold">{title}</span> {body && <span className="text-muted">{body}</span>}
  </p>
);
