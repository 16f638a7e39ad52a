export const DividerBlock = () => <hr className="doc-divider" />
